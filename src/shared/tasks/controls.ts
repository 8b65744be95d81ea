/** Each control of a task: what it is given, and what it returns. */
export interface TaskControls {
  pause: { input: unknown; result: object }
  resume: { input: { budget?: { maxCostUsd: number } }; result: object }
  /** An answer to the open question, or a further instruction. */
  message: { input: { text: string }; result: object }
  /** The user confirms that the applied change works. */
  verify: { input: unknown; result: object }
  /** The user has checked an uncertain result. A task that stopped in the middle of a step can then resume. */
  reconcile: { input: unknown; result: object }
  review: { input: unknown; result: { path: string; text: string } }
  apply: {
    input: unknown
    /** `openIn` lists the changed files that are open in an editor. */
    result: { applied: true; openIn?: string[]; note?: string; relocated?: string }
  }
  undo: { input: unknown; result: { applied: false; merged?: string[]; relocated?: string } }
  preview: { input: { resourceId: string }; result: TaskPreview }
  'browser-input': { input: { resourceId: string; [field: string]: unknown }; result: TaskPreview }
  'simulator-input': { input: { resourceId: string; [field: string]: unknown }; result: TaskPreview }
  'process-input': { input: { resourceId: string; text: string }; result: object }
  'process-read': { input: { resourceId: string; offset?: number }; result: object }
  'process-resize': { input: { resourceId: string; cols: number; rows: number }; result: object }
  'stop-resource': { input: { resourceId: string }; result: object }
}
export type TaskAction = keyof TaskControls

/** The picture of a task's page or simulator. */
export interface TaskPreview {
  /** A data address. */
  image: string
  url?: string
  kind?: 'browser' | 'simulator'
  width?: number
  height?: number
}

export const TASK_ACTIONS = [
  'pause',
  'resume',
  'message',
  'verify',
  'reconcile',
  'review',
  'apply',
  'undo',
  'preview',
  'browser-input',
  'simulator-input',
  'process-input',
  'process-read',
  'process-resize',
  'stop-resource',
] as const satisfies readonly TaskAction[]
