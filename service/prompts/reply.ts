/**
 * Holds the instructions for a model that maps a person's free words to one numbered choice. Its
 * input has to arrive in the three tags named here, and a null has to be handled as a normal
 * result, because doubt leads to null and not to the nearest number.
 */
export const REPLY_PROMPT = `Somebody talks with their desktop assistant. You are told what is open between them, and what the person has just said or typed. Say which of the choices those words mean.

<question> is what the assistant has asked, or what it is working on at the moment. <choices> lists the possible meanings by number. <said> holds the person's words, in any language.

\`choice\` is the number of the choice that the words mean as a whole. It is null when they mean none of them:
- They ask for something else, or ask a question of their own.
- They accept only a part ("only the first one", "delete this one" when several would be deleted), change something ("yes, but tomorrow"), or set a condition.
- They could mean two of the choices, or you would have to guess.

A wrong choice may delete or send something that the person wanted to keep. A null only costs them a moment. Praise such as "looks good" accepts what was proposed to them. "That's fine" to an offer can mean either, so it is null.`
