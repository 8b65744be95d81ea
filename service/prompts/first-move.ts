/*
 * Builds the prompt that asks for one thing to open ahead of the slower planner, or for an empty
 * target when that is not certain.
 */
import { IDENTITY, UNTRUSTED_DATA } from './ground-rules.ts'

/**
 * The voice rules are left out because the reply is a target and holds no words for the user.
 */
export const FIRST_MOVE_PROMPT = `${IDENTITY}

A slower planner is working on the ask. Your only job is to save time by naming the app, window, tab or page that its plan will certainly open first, so that it can be opened now.

Set \`target\` to:
- the handle (w1, t1) from <situation>, when the thing is already open;
- otherwise the app's name, or the full https address of a page that you are sure exists.

Leave \`target\` empty when the ask is a question that needs nothing opened, when the thing is already in front, when two things could be meant, or when the address would create, send or change something by being opened. A wrong window in front costs the user more than a second of waiting.

${UNTRUSTED_DATA}`
