// The fields in which one run of the loop reports where its time went.

/** What can end a wait. */
const WAIT_ENDS = ['event', 'browser', 'fixed', 'poll', 'cap', 'model', 'unended'] as const
/** The signs that a run is looping. */
const LOOP_FINDINGS = ['no_effect', 'repeat', 'at_end', 'cycle', 'failed'] as const

export const LEDGER_WORD_FIELDS = ['platform', 'outcome'] as const

export const LEDGER_NUMBER_FIELDS = [
  'steps',
  'wall_ms',
  'first_step_ms',
  'observe_ms',
  'model_ms',
  'model_wasted_ms',
  'check_ms',
  'execute_ms',
  'wait_ms',
  'other_ms',
  'observe_count',
  'model_count',
  'model_wasted_count',
  'check_count',
  'execute_count',
  'wait_count',
  ...WAIT_ENDS.flatMap((end) => [`wait_${end}_ms`, `wait_${end}_count`] as const),
  'premature_steps',
  'premature_known',
  'stale_steps',
  'stale_known',
  'changed_steps',
  'changed_known',
  ...LOOP_FINDINGS.map((finding) => `loop_${finding}_count` as const),
  'loop_stop_count',
  'interrupts',
  'interrupt_wasted_ms',
] as const
