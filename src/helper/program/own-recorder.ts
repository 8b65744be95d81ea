import type { ChildProcess } from 'node:child_process'
import type { Microphone } from './back.ts'
import { Refusal } from './commands/command.ts'
import { readLines, writeLine } from './json-lines.ts'
import { startOwnProcess } from './own-process.ts'
import type { Session } from './session.ts'

/** The mode of the second process. */
export const RECORD_MODE = 'record'

type Sound = Parameters<Parameters<Microphone['open']>[0]>[0]

/** What the recording process reports, each time with the number of the recording. */
type Report = { id: number } & ({ opened: true } | { sound: Sound } | { lost: string })

/**
 * Records in a second process: opening the microphone holds up a thread, and the one that watches the keys would notice
 * a release too late. The process starts before the first press, and isn't started again after it has ended: a
 * microphone whose driver crashed it would do so at each press.
 */
export function withOwnRecorder(
  session: Session,
  start = (): ChildProcess => startOwnProcess(RECORD_MODE),
): Session {
  if (!session.microphone) return session
  const child = start()
  let id = 0
  let isRunning = true
  let report = (_: Report): void => {}
  let cancelOpening = () => {}

  const end = () => {
    isRunning = false
    report({ id, lost: 'unavailable' })
  }
  child.on('exit', end).on('error', end)
  void (async () => {
    for await (const line of readLines(child.stdout!)) if (line.id === id) report(line as unknown as Report)
  })().catch(() => {})

  return {
    ...session,
    microphone: {
      async open(heard, lost) {
        if (!isRunning) throw new Refusal('unavailable')
        id += 1
        const { promise, resolve, reject } = Promise.withResolvers<void>()
        cancelOpening = () => reject(new Refusal('closed'))
        let isOpen = false
        report = (news) => {
          if ('sound' in news) heard(news.sound)
          else if ('opened' in news) {
            isOpen = true
            resolve()
          } else if (isOpen) lost(news.lost)
          else reject(new Refusal(news.lost))
        }
        writeLine({ open: id }, child.stdin!)
        return promise
      },
      close() {
        cancelOpening()
        report = () => {}
        writeLine({ open: 0 }, child.stdin!)
      },
    },
  }
}

/** Opens and closes the microphone as its input says, until that ends. */
export async function recordOnRequest({ microphone }: Session): Promise<void> {
  const print = (line: Report) => writeLine(line)
  for await (const { open } of readLines(process.stdin)) {
    const id = Number(open)
    if (!id) microphone?.close()
    else
      microphone
        ?.open(
          (sound) => print({ id, sound }),
          (lost) => print({ id, lost }),
        )
        .then(
          () => print({ id, opened: true }),
          ({ message }: Error) => print({ id, lost: message }),
        )
  }
}
