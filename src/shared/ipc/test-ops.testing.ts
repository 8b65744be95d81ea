import './ipc.ts'

type AnyOp = (...args: unknown[]) => unknown

// For tests of the transport. The type checks of product code leave this file out, so it can't use these names.
declare module './ipc.ts' {
  interface LoopOps extends Record<`test:${string}`, AnyOp> {}
  interface LoopEvents extends Record<`test:${string}`, AnyOp> {}
  interface MemoryOps extends Record<`test:${string}`, AnyOp> {}
  interface MemoryEvents extends Record<`test:${string}`, AnyOp> {}
  interface BackgroundEvents extends Record<`test:${string}`, AnyOp> {}
  interface ConnectorsEvents extends Record<`test:${string}`, AnyOp> {}
  interface PlainChannels extends Record<`test:${string}`, AnyOp> {}
}
