/*
 * Stands in for a helper process in tests. What the code under test writes to stdin is parsed and
 * kept in `requests`, and the test answers through `print` and `exit`. Each spawn adds another
 * child, so a test can follow restarts.
 */
import type { ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'

function fakeChild() {
  const requests: Record<string, unknown>[] = []
  const stdout = Object.assign(new EventEmitter(), { setEncoding: () => stdout })
  const stdin = Object.assign(new EventEmitter(), {
    // Each write must be one complete JSON text, or the parse throws into the code that writes.
    write: (line: string) => requests.push(JSON.parse(line)),
    end() {},
  })
  const child = Object.assign(new EventEmitter(), {
    stdout,
    stdin,
    requests,
    killed: false,
    // Killing only sets the flag. The test must call `exit` itself for the exit and close events.
    kill() {
      child.killed = true
    },
    /** Prints the lines as one chunk; a text is printed as it is. */
    print: (...lines: unknown[]) =>
      stdout.emit(
        'data',
        lines.map((line) => (typeof line === 'string' ? line : `${JSON.stringify(line)}\n`)).join(''),
      ),
    exit(code: number) {
      child.emit('exit', code, null)
      child.emit('close', code, null)
    },
  })
  return child
}

/** The dependencies of a long-lived helper, whose processes the test drives. */
export function fakeHelperProcesses() {
  const children: ReturnType<typeof fakeChild>[] = []
  // A test sets `open` to false to withdraw the capture permission midway, since the dependency
  // reads it at each call.
  const gate = { open: true }
  function spawn() {
    children.push(fakeChild())
    return children.at(-1) as unknown as ChildProcess
  }
  const deps = {
    os: { name: 'darwin' as const, spawn },
    axBinaryPath: () => 'jarn-ax',
    trackHelperChild() {},
    helperShutdownBegun: () => false,
    screenCaptureAllowed: () => gate.open,
    axControlAllowed: () => true,
    environment: { JARN_EVENT_PERCEPTION: '1' },
  }
  return { deps, gate, children, child: () => children.at(-1)! }
}
