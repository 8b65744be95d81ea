import { writeSync } from 'node:fs'
import { Socket } from 'node:net'
import { createInterface } from 'node:readline'
import { asPttTrigger, type PttTrigger } from '../../../shared/voice/ptt-trigger.ts'
import type { KeyWatch, WatchedKey } from '../back.ts'
import { Refusal, readOptions } from '../commands/command.ts'
import type { Session } from '../session.ts'

const HEARTBEAT_SECONDS = 2
const HIDDEN_CHECK_MS = 1000
/** A shorter press of Caps Lock is meant to switch the capitals. */
const CAPS_TAP_MS = 300
const MIC_DESCRIPTOR = 3

/** The sets of keys that each open a hold. */
export const TRIGGER_KEYS: Record<PttTrigger, readonly (readonly WatchedKey[])[]> = {
  'fn-control': [['fn', 'ctrl']],
  both: [
    ['fn', 'ctrl'],
    ['ctrl', 'alt'],
  ],
  rctrl: [['right-ctrl']],
  ralt: [['right-alt']],
  rshift: [['right-shift']],
  capslock: [['caps-lock']],
  'ctrl-space': [
    ['ctrl', 'space'],
    ['right-ctrl', 'space'],
  ],
}

const DENIALS: Record<string, string> = {
  'not-trusted': 'ptt-monitor requires Accessibility',
  'input-monitoring-denied': 'ptt-monitor was refused Input Monitoring',
}

/** Reports the push-to-talk keys. src/main/voice/key-monitor/protocol.ts describes the lines. */
export async function pttMonitor(session: Session, args: readonly string[]): Promise<void> {
  const { system, microphone } = session
  if (!session.keyWatch) throw new Refusal('unknown-command')
  const keyWatch: KeyWatch = session.keyWatch
  const { options } = readOptions(args)
  const trigger = asPttTrigger(options.trigger) ?? (system === 'win32' ? 'rctrl' : 'fn-control')
  const sets = TRIGGER_KEYS[trigger]
  const tapDeferMs = Number(options['tap-defer-ms']) || 0
  const micPipe = options.mic ? new Socket({ fd: MIC_DESCRIPTOR, readable: false }) : undefined
  const held = new Set<WatchedKey>()
  /** "cancelled" lasts until the trigger's keys are released. */
  let press: 'none' | 'open' | 'cancelled' = 'none'
  let recording: { isOn: boolean } | undefined
  let [holds, cancels] = [0, 0]
  let openedAt = 0
  let hidden = false
  let lastMods = ''

  const print = (line: string) => void process.stdout.write(`${line}\n`)
  /** The reader may be late, and tells a tap from a hold by these times. */
  const printEdge = (edge: 'down' | 'up') => print(`at ${Date.now()}\n${edge}`)
  const heartbeat = () => print(`alive holds=${holds} cancels=${cancels} secure=${+hidden}`)

  function printMods(): void {
    const fields =
      system === 'darwin'
        ? `fn=${+held.has('fn')} ctrl=${+held.has('ctrl')}`
        : `${trigger === 'rctrl' ? 'ctrl' : 'key'}=${+sets.flat().some((key) => held.has(key))}`
    if (fields !== lastMods) print(`mods ${fields}`)
    lastMods = fields
  }

  async function startRecording(): Promise<void> {
    if (!microphone) return print('mic failed unsupported')
    const own = { isOn: false }
    recording = own
    const fail = (reason: string) => {
      if (recording !== own) return
      recording = undefined
      print(`mic failed ${reason}`)
    }
    const started = performance.now()
    // The sound of a tap isn't passed on.
    let early = ''
    try {
      await microphone.open(({ endAt, rms, b64 }) => {
        if (recording !== own) return
        early += `mic ${endAt.toFixed(1)} ${rms.toFixed(6)} ${b64}\n`
        if (performance.now() < started + tapDeferMs) return
        micPipe?.write(early)
        early = ''
      }, fail)
      if (recording !== own) return
      own.isOn = true
      print('mic on')
      print(`mic-timing opened in ${Math.round(performance.now() - started)} ms`)
    } catch (error) {
      fail((error as Error).message)
    }
  }

  function stopRecording(): void {
    if (!recording) return
    const { isOn } = recording
    recording = undefined
    microphone?.close()
    if (isOn) print('mic off')
  }

  function follow(key: WatchedKey, down: boolean): void {
    if (down) held.add(key)
    else held.delete(key)
    const set = sets.find((keys) => keys.every((each) => held.has(each)))
    // Together with other keys, the trigger is part of a shortcut.
    const isAlone = [...held].every((each) => set?.includes(each))
    if (press === 'none' && set && isAlone) {
      press = 'open'
      openedAt = performance.now()
      holds += 1
      printMods()
      printEdge('down')
      if (micPipe) void startRecording()
      return
    }
    if (press === 'open' && set && !isAlone) {
      press = 'cancelled'
      cancels += 1
      print('cancel')
      stopRecording()
    } else if (!set) {
      if (press === 'open') {
        printEdge('up')
        if (trigger === 'capslock' && performance.now() - openedAt >= CAPS_TAP_MS) keyWatch.pressCapsLock?.()
      }
      press = 'none'
      stopRecording()
    }
    printMods()
  }

  function fail(reason: string): never {
    const line = Object.hasOwn(DENIALS, reason) ? DENIALS[reason] : `ptt-monitor-reason: ${reason}`
    writeSync(process.stderr.fd, `${line}\n`)
    process.exit(1)
  }

  await keyWatch.start(follow, fail).catch(({ message }: Error) => fail(message))
  print(`ready hb=${HEARTBEAT_SECONDS} trigger=${trigger}`)
  setInterval(heartbeat, HEARTBEAT_SECONDS * 1000)
  setInterval(() => {
    if (keyWatch.isHidden() === hidden) return
    hidden = !hidden
    heartbeat()
  }, HIDDEN_CHECK_MS)
  if (micPipe)
    createInterface(process.stdin).on('line', (line) => line.startsWith('mic-stop') && stopRecording())
  await new Promise(() => {})
}
