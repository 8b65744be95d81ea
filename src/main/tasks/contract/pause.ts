/** Ends a run without failing its task: the task is paused and shows the message. */
export class BackgroundWorkerPause extends Error {
  override readonly name = 'BackgroundWorkerPause'
}
