/** The stages from the key press to the end of the answer, in order. */
export const INTERACTION_STAGES = [
  'press',
  'release',
  'captureStop',
  'asrCommit',
  'asrFinal',
  'askStart',
  'route',
  'requestSent',
  'firstText',
  'firstAction',
  'firstAudible',
  'askEnd',
  'outputEnd',
] as const
export type InteractionStage = (typeof INTERACTION_STAGES)[number]

/** Measurements that get their own event. */
export const INTERACTION_METRICS = ['voice.finalToSend', 'connector.discovery'] as const
export type InteractionMetric = (typeof INTERACTION_METRICS)[number]
