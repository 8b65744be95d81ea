/** Ends a run without failing its task: the task is paused and shows the message. */
export class BackgroundWorkerPause extends Error {
  override readonly name = 'BackgroundWorkerPause'
}

/** The reason with which the application's end aborts every run. */
export const JARN_STOPPED = new Error('Jarn stopped')
