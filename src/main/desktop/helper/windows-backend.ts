import { createOperations, createRecorder, isPlace, wordsOf } from './ax-operations.ts'
import type { AxServe } from './windows-server.ts'

/** The helper's operations over the Windows server. Each returns the command's output, or rejects. */
export function createWinDaemonBackend(
  server: Pick<AxServe, 'run'>,
  helperPath: string,
  allowed: () => boolean = () => true,
) {
  const { record, spans } = createRecorder()
  const ask = record(async (asked) => {
    const { at, options } = asked
    if (at && !allowed()) throw new Error('ax control disabled')
    if (at && !at.every(isPlace)) throw new Error('invalid coordinates')
    return server.run(helperPath, wordsOf(asked), options)
  })
  return { ...createOperations(ask), spans }
}
