/** The closed word lists of a plan. The service builds the model's schema from the same lists. */

export const LOOP_TOOL_NAMES = [
  'answer',
  'open',
  'computer',
  'files',
  'service',
  'session',
  'run',
  'delegate',
  'projects',
  'look',
  'memory_write',
  'history_search',
  'screen_history',
  'memory_search',
  'docs_fetch',
  'world_search',
  'tools_search',
  'guide',
] as const
export type LoopToolName = (typeof LOOP_TOOL_NAMES)[number]

export const EFFECTS = ['read', 'change', 'send', 'publish', 'delete', 'money'] as const
export type Effect = (typeof EFFECTS)[number]

/** The effects that reach other people or cannot be undone. */
export const COMMIT_EFFECTS = ['send', 'publish', 'delete', 'money'] as const
export type CommitEffect = (typeof COMMIT_EFFECTS)[number]

export const CHANNELS = ['service', 'link', 'script', 'keys', 'gui', 'local'] as const
export type Channel = (typeof CHANNELS)[number]

/** Checks that are decided from a step's receipt. Their target is a step id. */
export const RECEIPT_CHECK_KINDS = ['task_state', 'service_readback', 'command_ok', 'artifact_is'] as const
export const CHECK_KINDS = [
  'front_is',
  'url_is',
  'file_is',
  'window_exists',
  'text_visible',
  'session_got',
  'memory_has',
  ...RECEIPT_CHECK_KINDS,
] as const
export const INTERPRETATION_MODES = ['do', 'answer', 'explain', 'show_how', 'research', 'clarify'] as const
export type InterpretationMode = (typeof INTERPRETATION_MODES)[number]

export const SPEAK_VALUES = ['answer', 'result', 'ack_only', 'nothing'] as const
export type Speak = (typeof SPEAK_VALUES)[number]

/** Where an id came from. The action gate trusts "read" least. */
export const PROVENANCES = ['user', 'situation', 'thread', 'memory', 'step', 'read'] as const
export type Provenance = (typeof PROVENANCES)[number]

export const CONFIDENCES = ['sure', 'likely', 'guess'] as const
export type Confidence = (typeof CONFIDENCES)[number]

export const DESTINATION_KINDS = ['file', 'tab', 'app', 'session', 'person', 'channel'] as const
export type DestinationKind = (typeof DESTINATION_KINDS)[number]

/** "jarn" marks a text that the planner wrote itself. */
export const CONTENT_SOURCES = ['user', 'jarn', 'thread', 'step', 'read'] as const
export type ContentSource = (typeof CONTENT_SOURCES)[number]

/** What the user can rule out. "submit" stands for every committing effect. */
export const STOP_VALUES = [...COMMIT_EFFECTS, 'submit'] as const
export type StopBefore = (typeof STOP_VALUES)[number]

/** What the user can approve in advance by ordering it. Deleting and paying always ask. */
export const ORDERED_EFFECTS = ['send', 'publish'] as const
export type OrderedEffect = (typeof ORDERED_EFFECTS)[number]

export const isOneOf = <Word extends string>(words: readonly Word[], value: unknown): value is Word =>
  (words as readonly unknown[]).includes(value)
