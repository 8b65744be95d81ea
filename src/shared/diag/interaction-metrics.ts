/** What can be marked on the way from pressing the key to the end of the answer, in this order. */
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

/** Single measurements that are worth an event of their own. */
export const INTERACTION_METRICS = ['voice.finalToSend', 'connector.discovery'] as const
export type InteractionMetric = (typeof INTERACTION_METRICS)[number]
