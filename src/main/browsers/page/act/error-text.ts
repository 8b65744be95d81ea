/**
 * Turns the code of a refused page action into a line for the model. The codes in `STALE` share
 * one explanation, and browser-act.ts also counts them among the errors after which the pointer
 * must not try the same.
 */
export const STALE = ['tab-changed', 'stale-document', 'stale-target']

/**
 * A code with no entry, such as 'js-off', comes out of `browserActErrorText` bare, so a new code
 * works before it has an explanation.
 */
const EXPLANATIONS = new Map([
  ...STALE.map(
    (code) =>
      [
        code,
        'the page or the control changed since the last look. Take a fresh observation before acting.',
      ] as const,
  ),
  ['not-editable', 'this control does not take text.'],
  ['no-option', 'that choice is not in this list. Look at the list and pick one it has.'],
  ['fill-not-verified', 'the text was set but the page did not keep it. Look again before typing.'],
  [
    'maybe-acted',
    'the page did not answer in time; the action may have happened. Look at the screen before trying again.',
  ],
])

/** The line that tells the model why a page action was refused. */
export const browserActErrorText = (error: string): string =>
  EXPLANATIONS.has(error) ? `${error}: ${EXPLANATIONS.get(error)}` : error
