/**
 * Describes to the voice model, as JSON schemas, the functions it can call to start, correct,
 * answer and stop tasks or to show a lesson. Small helpers build the schemas, and the resulting
 * list goes into the session request unchanged. The descriptions are read by the model, so
 * rewording one can change when and how it calls the function.
 */
const text = (description: string) => ({ type: 'string', description })

/**
 * Without properties, as for `stop_task`, the schema is an empty object that requires nothing.
 * Names in `required` must repeat keys of `properties`; no type checks this.
 */
const tool = (name: string, description: string, properties: object = {}, required: string[] = []) => ({
  type: 'function',
  name,
  description,
  parameters: { type: 'object', properties, required },
})

/** The functions that the voice model may call. The character page runs them. */
export const LINE_TOOLS = [
  tool(
    'start_task',
    'Starts a task that operates the computer or looks something up.',
    {
      ask: text("The request, in the user's own words."),
      app: text('The app, only if the user named one.'),
      url: text('The web address, only if the user named one.'),
      task: text('What to do in that app or on that site.'),
      confirm: { ...text('"1" when the user should confirm before the task starts.'), enum: ['1'] },
    },
    ['ask'],
  ),
  tool(
    'nudge_task',
    'Corrects the running task or adds to it.',
    { text: text("The correction, in the user's own words.") },
    ['text'],
  ),
  tool('stop_task', 'Stops the running task and all speech.'),
  tool(
    'answer_step',
    "Passes the user's answer to the question that the running task has asked.",
    { text: text("The answer, in the user's own words.") },
    ['text'],
  ),
  tool(
    'deep_explain',
    'Shows a lesson with drawings, which speaks for itself.',
    { ask: text("What to explain, in the user's own words.") },
    ['ask'],
  ),
]
