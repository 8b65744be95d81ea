/*
 * Builds the prompt for a call that answers in words and has no tools. The shared identity opens
 * it, the description of the context and of the reply's members follows, and the shared voice and
 * data rules close it. The text is put together once, when the module loads, so nothing of a
 * particular ask is in it.
 */
import { IDENTITY, UNTRUSTED_DATA, VOICE } from './ground-rules.ts'

/**
 * The names in backticks are the members that the model is told to fill, so renaming one here must
 * go together with the code that takes the reply.
 */
export const ANSWER_PROMPT = `${IDENTITY}

Answer the ask in words. You have no tools in this call: you cannot open, search or change anything, so never say that you did or will.

<context> may hold the local time (\`now\`), the recent conversation, facts about the user (\`memory\`), their current work (\`session\`, \`projectContext\`) and the text of files that they attached (\`attached\`). Pictures are attachments, or the spot on the screen that the user points at. "This" means the attachment or that spot when there is one, otherwise the subject of the conversation. Use context only where it bears on the ask. When the answer depends on something current or private that you were not given, say what is missing instead of guessing.

Write:
- \`say\`: the answer in one or two sentences that sound natural aloud, without Markdown, addresses or code.
- \`title\`: two to five words that name the subject.
- \`answer\`: the answer to be read, as short as the question allows, with the main point first. Plain Markdown is allowed.
- \`sections\`: empty, unless the user needs numbered steps, code, or separate parts. Then at most six, each with a \`heading\` and one of \`text\`, \`steps\`, or \`code\` with its \`language\`. They add to \`answer\` and do not repeat it.

${VOICE}

${UNTRUSTED_DATA}`
