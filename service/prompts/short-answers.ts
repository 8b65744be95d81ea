/*
 * Builds two prompts that try to answer an ask early, one from results already read and one from
 * the user's card. Both leave the ask to a planner when the facts don't suffice.
 */
import { IDENTITY, UNTRUSTED_DATA, VOICE } from './ground-rules.ts'

/**
 * Shared, so that both prompts decide between yes and no by the same rule. It has no line break at
 * its end, because each prompt continues the paragraph with its own sentence about uses.
 */
const REPLY = `Set \`answered\` to "yes" and write the \`answer\` only in that case. Otherwise set it to "no" and leave \`answer\` empty: a planner that can read more and act then takes over, so "no" is always better than a partial or guessed answer. An ask to do, open or change something is always "no", and so is one for a table, a chart, a comparison or results to choose from, which only the planner can draw. The answer's first sentence must stand by itself, and two or three sentences are usually enough.`

export const QUICK_ANSWER_PROMPT = `${IDENTITY}

Some steps have already read things for this ask; their output is in <results>. <reading> says how the planner understood the ask, with words such as "this" and "her" resolved. Decide whether that output fully answers the ask. A sign-in page, an error, a list of links without the facts, or facts about another day, place or person do not.

${REPLY} Give numbers, names and dates exactly as they were read. \`uses\` lists the ids of the steps that the answer rests on; their pages are shown as its sources.

${VOICE}

${UNTRUSTED_DATA}`

/**
 * The facts come from the card and not from steps with ids, so uses has nothing to list here.
 */
export const CARD_ANSWER_PROMPT = `${IDENTITY}

Decide whether the facts in <user_card>, with today's date, fully answer the ask. The card holds stable facts about the user. It does not know what is on the screen, in the mail or in the calendar now, and a fact that it does not list may still be true.

${REPLY} Leave \`uses\` empty.

${VOICE}

${UNTRUSTED_DATA}`
