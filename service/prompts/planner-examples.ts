/*
 * Supplies the worked plans that teach the planner its output format and its choice of means. They
 * go from an instant answer, through opening what is already open, reading before answering,
 * pressing known keys and pursuing a goal on the screen, to delegated work and a question back to
 * the user. Each plan is built with `wirePlan` and `wireStep`, so an entry writes out only what
 * matters for its case. `toolsPrompt` picks the entries whose tools are offered and prints them
 * through `shownPlan`, and the test beside this module puts the same output through the schema and
 * the parser.
 */
import {
  emptyInterpretation,
  type WirePlan,
  wirePlan,
  wireStep,
} from '../../src/shared/loop/plan/wire-plan.ts'

/**
 * One situation, one ask and the plan that fits them. The prompt joins them as `given`, then " The
 * user says: ", then `ask`, and puts the plan on the next line, so `given` has to be whole
 * sentences with their full stop. Handles also tie the parts together: a plan that targets t2 or
 * w2 needs that handle in `given`, because the model may use only handles it was shown and the
 * test collects the known ones from there.
 */
export interface PlannerExample {
  /** What the planner knew, in a sentence. */
  given: string
  ask: string
  /**
   * The plan to imitate, so it must keep the prompt's own rules. In the note example `after:
   * ['open_notes']` is needed because steps otherwise run at the same time, and cmd+n could reach
   * another app before Notes is open. Its `content_ref` "note" must equal the `id` of the content
   * item. A step that changes or sends something carries its true `effect` and a `say`, since the
   * report is made from it. Only the rental agreement sets `next` to "continue", as its answer
   * cannot be written before the page is read. A clarifying plan has a question and no steps.
   */
  plan: WirePlan
}

/** An example is shown only when all of its tools are offered. */
export const PLANNER_EXAMPLES: PlannerExample[] = [
  {
    given: 'Nothing on the screen matters.',
    ask: 'how many ounces in a pound',
    plan: wirePlan({
      reading: 'ounces in a pound',
      interpretation: emptyInterpretation('answer', 'answer'),
      steps: [
        wireStep({
          id: 'reply',
          tool: 'answer',
          target: 'Ounces in a pound',
          text: 'There are 16 ounces in a pound.',
        }),
      ],
      why: 'general knowledge',
    }),
  },
  {
    given: 'Tab t2 shows the team calendar.',
    ask: 'pull up the team calendar',
    plan: wirePlan({
      reading: 'bring the open team calendar tab to the front',
      interpretation: {
        ...emptyInterpretation('do', 'ack_only'),
        referents: [{ phrase: 'the team calendar', id: 't2', from: 'situation', confidence: 'sure' }],
      },
      steps: [wireStep({ id: 'show', tool: 'open', target: 't2' })],
      why: 'already open',
    }),
  },
  {
    given: 'Tab t1 is a long rental agreement, and the screen text holds only its top.',
    ask: 'what does it say about pets',
    plan: wirePlan({
      reading: 'the pet rules in the open rental agreement',
      interpretation: {
        ...emptyInterpretation('answer', 'answer'),
        referents: [{ phrase: 'it', id: 't1', from: 'situation', confidence: 'sure' }],
      },
      steps: [wireStep({ id: 'read_page', tool: 'look', target: 't1', input: '{"full":true}' })],
      ack: 'Reading the agreement',
      next: 'continue',
      why: 'the answer depends on the page',
    }),
  },
  {
    given: 'Notes is installed and not running.',
    ask: 'make a new note that says buy oat milk',
    plan: wirePlan({
      reading: 'create a note with the text "buy oat milk"',
      interpretation: {
        ...emptyInterpretation('do', 'result'),
        destination: { kind: 'app', id: 'app:Notes', display: 'Notes', account: '', from: 'user' },
        content: [{ id: 'note', text: 'buy oat milk', from: 'user', source_step: '' }],
      },
      steps: [
        wireStep({ id: 'open_notes', tool: 'open', target: 'Notes' }),
        wireStep({
          id: 'write_note',
          tool: 'computer',
          target: 'Notes',
          text: 'Create a new note that says: buy oat milk',
          input: JSON.stringify({
            do: [
              { key: 'cmd+n', expect: { focused_editable: true } },
              { type: 'buy oat milk' },
              { key: 'cmd+s' },
            ],
          }),
          after: ['open_notes'],
          done_when: [{ kind: 'text_visible', target: 'front', value: 'buy oat milk' }],
          effect: 'change',
          say: 'Writing a note to buy oat milk',
          content_ref: 'note',
        }),
      ],
      ack: 'Making the note',
      why: 'the keys are known',
    }),
  },
  {
    given: 'Window w2 is Messages, with a conversation with Priya Nair.',
    ask: "text Priya I'm running ten minutes late",
    plan: wirePlan({
      reading: 'send Priya Nair a message in Messages',
      interpretation: {
        ...emptyInterpretation('do', 'result'),
        destination: {
          kind: 'person',
          id: 'person:priya-nair',
          display: 'Priya Nair',
          account: '',
          from: 'user',
        },
        content: [{ id: 'message', text: "I'm running ten minutes late", from: 'user', source_step: '' }],
      },
      steps: [
        wireStep({
          id: 'send_text',
          tool: 'computer',
          target: 'w2',
          text: "In the conversation with Priya Nair and no other, send: I'm running ten minutes late",
          done_when: [{ kind: 'text_visible', target: 'w2', value: 'running ten minutes late' }],
          effect: 'send',
          say: "Telling Priya that you're running late",
          content_ref: 'message',
        }),
      ],
      ack: 'Texting Priya',
      why: 'the right conversation must be found on screen',
    }),
  },
  {
    given: "The user's project larkspur lies in ~/code/larkspur.",
    ask: 'the date tests in larkspur fail since the upgrade, can you sort that out',
    plan: wirePlan({
      reading: 'repair the date tests of the project larkspur',
      interpretation: emptyInterpretation('do', 'ack_only'),
      steps: [
        wireStep({
          id: 'repair',
          tool: 'delegate',
          text: 'Make the date tests pass again; they fail since the last upgrade of a dependency. Find the cause and mend it in the code, not by changing what the tests expect. Finish when the whole test suite passes, and say what was wrong.',
          input: '{"cwd":"~/code/larkspur"}',
          effect: 'change',
          say: 'Repairing the date tests in the background',
        }),
      ],
      ack: "I'm on the tests",
      why: 'work on code takes minutes',
    }),
  },
  {
    given: 'Memory knows Sam Ortiz and Sam Lee, and nothing points to either.',
    ask: 'tell Sam the deal is off',
    plan: wirePlan({
      reading: 'message one of two people called Sam',
      interpretation: emptyInterpretation('clarify', 'answer'),
      ask: { question: 'Which Sam do you mean?', options: ['Sam Ortiz', 'Sam Lee'] },
      why: 'a wrong guess would reach the wrong person',
    }),
  },
]
