import './ipc.ts'

// The records are `unknown` until background tasks are built: nothing here reads them.
declare module './ipc.ts' {
  interface BackgroundOps {
    'jarn:backgroundTasks:start': (input: unknown) => unknown
  }
  interface BackgroundEvents {
    'jarn:backgroundTasks:update': (tasks: readonly unknown[]) => void
  }
}
