/*
 * Imitates helper processes with plain event emitters. The test feeds output in through `print`,
 * `warn` and `record`, and reads what was written to the child's input and which signals it got
 * from its arrays.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'

function fakePipe() {
  const pipe = Object.assign(new EventEmitter(), { setEncoding: () => pipe })
  return pipe
}

function fakeChild(args: readonly string[]) {
  const [stdout, stderr, micPipe] = [fakePipe(), fakePipe(), fakePipe()]
  // All lines of one call go out as a single chunk, so 'down' and 'up' together arrive as
  // "down\nup\n" in one read.
  const writeTo =
    (pipe: EventEmitter) =>
    (...lines: string[]) =>
      void pipe.emit('data', lines.map((line) => `${line}\n`).join(''))
  const child = Object.assign(new EventEmitter(), {
    args,
    pid: 4242 as number | undefined,
    exitCode: null,
    signalCode: null,
    stdin: { on() {}, write: (line: string) => child.requests.push(line.trim()) },
    stdout,
    stderr,
    stdio: [null, stdout, stderr, micPipe],
    requests: [] as string[],
    signals: [] as string[],
    // Only records the signal. The child goes on until `exit` is called.
    kill: (signal = 'SIGTERM') => child.signals.push(signal),
    print: writeTo(stdout),
    warn: writeTo(stderr),
    record: writeTo(micPipe),
    exit(code: number | null, signal: string | null = null) {
      for (const event of ['exit', 'close']) child.emit(event, code, signal)
    },
  })
  return child
}

/** Helper processes that the test drives. They end only when the test calls `exit`. */
export function fakeChildren() {
  const children: ReturnType<typeof fakeChild>[] = []
  return {
    children,
    // The latest child, so after a restart this is the replacement.
    child: () => children.at(-1)!,
    spawn(args: readonly string[]) {
      children.push(fakeChild(args))
      return children.at(-1) as unknown as ChildProcess
    },
  }
}
