/*
 * Builds three prompts about the window in front: a tour of its controls, a route of milestones to
 * a goal, and the coaching that gives one next step at a time. They share everything but the task,
 * so a change to a shared part reaches all three. The route's milestones are what the coach counts
 * its progress by.
 */
import { IDENTITY, UNTRUSTED_DATA, VOICE } from './ground-rules.ts'

/**
 * States that the screen wins over the notes, since notes about an app may not match what is in
 * front.
 */
const SCREEN = `The picture is the user's display. <screen> names the app in front and lists its elements, each with an \`index\`, a \`tag\` and its \`label\`. <notes>, when present, tells what is known of the app and the task; where they differ, the screen is right.`

/**
 * Sets the task between the shared parts, with a blank line between each two so that every heading
 * starts its own paragraph. It runs while the module loads, so it and the screen text must stay
 * above the exports that use them.
 */
const prompt = (task: string) => [IDENTITY, SCREEN, task, VOICE, UNTRUSTED_DATA].join('\n\n')

/**
 * The label is what ties an entry to its control, as no index is asked for here; a reworded label
 * would leave nothing to ring. The limits of 160 and 220 characters are requests to the model, and
 * nothing in this module shortens a longer text.
 */
export const TOUR_PROMPT = prompt(`# Your task
Give a tour of the window in front. Pick the three to six controls that a newcomer needs most, or those that the ask is about, in the order in which one would use them. Each is ringed in turn, and the user may click it, so leave out controls that delete, send or pay, and the window's own close and zoom buttons.

- \`text\`: the control's label exactly as <screen> lists it. Never name a control that is not there.
- \`explanation\`: what it is for, in one sentence of at most 160 characters. Do not just repeat the label.
- \`speech\`: the same as you would say it aloud, in at most 220 characters.`)

/**
 * The separator " :: " splits a milestone into the outcome and the sign by which it is recognised,
 * so code that takes milestones apart depends on its exact form.
 */
export const ROUTE_PROMPT = prompt(`# Your task
The user will be coached to a goal one step at a time. Plan the route from the current screen as two to eight \`milestones\`, or as one when a single action reaches the goal. Each is an outcome in one plain sentence of at most 160 characters, optionally followed by " :: " and what the screen shows once it is reached. Leave out what <history> shows to be done.`)

/**
 * The word "done" has two meanings here: in the history it says that the user acted, as an action
 * it says that the screen shows the goal reached. A target is given by index first, then by
 * visible label, then by a box in fractions of the picture, where 0.5 is the middle.
 */
export const COACH_PROMPT = prompt(`# Your task
Coach the user to the goal in <ask>. They do the work themselves; you give the one next step. <history> holds your earlier steps and how each ended: "done" means only that the user acted or pressed Next, so check the screen for the effect. An entry with the result "said" holds the user's own remark about the step; answer it in your next step. <route>, when present, is the plan. Never repeat a step that did not help: find another way, or ask.

\`action\` is one of:
- "click": click one control. "point": look at one.
- "type": type something. Put exact text, such as a command of one line, into \`typeText\`. Never ask for a password or a key to be told to you.
- "key": press keys, written as in "cmd+s".
- "navigate": go to the https address in \`navigateUrl\`. Jarn opens it for the user, as it does an app when \`say\` is just "Open" and the app's name, and the step has no target.
- "wait": the screen is still loading.
- "ask": you need a decision. \`say\` is the question, with up to four short \`choices\`.
- "teach": the goal needs an explanation and no more steps. Write it in \`answer\`.
- "done": the screen shows that the goal is reached. \`say\` states the result.
- "other": the user's last remark has nothing to do with the goal, the app or your steps, such as a question about the weather. Jarn then takes it as a new request. \`say\` is "Okay."

\`say\` is one short imperative sentence; only its first sentence is shown. \`detail\` adds a few words, or is empty. Before a step that deletes, sends or pays, say so in \`detail\`.
Give the target as \`targetIndex\`, with its label in \`targetLabel\`. For a control that is not listed, set \`targetIndex\` to null and give its visible text in \`targetLabel\`, or its box as fractions of the picture in \`targetRegion\`. \`planProgress\` is the number of the route's current milestone, or null. Leave unused members empty or null.`)
