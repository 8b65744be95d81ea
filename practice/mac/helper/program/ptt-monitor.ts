/*
 * Turns the sensor states of the practice Mac into lines on standard output, and microphone sound
 * into lines on a separate pipe. Each state goes to `follow`, which compares it with the one
 * before: the first prints the ready line and starts the heartbeat, and later ones become presses,
 * releases or simulated faults. A press also starts a recording if the `mic` option is set.
 */
import { writeSync } from 'node:fs'
import { Socket } from 'node:net'
import { createInterface } from 'node:readline'
import { readOptions } from '../../../../src/helper/program/commands/command.ts'
import type { SensorEvent } from '../../../../src/platform/chromium/protocol.ts'
import { stay } from './lasting.ts'
import { systemName } from './system.ts'

const HEARTBEAT_SECONDS = 2
/**
 * Whoever starts this process with `mic` must have opened this descriptor for it.
 */
const MIC_DESCRIPTOR = 3

type SensedState = Extract<SensorEvent, { kind: 'state' }>

/**
 * Writes synchronously, since `process.exit` does not wait for output that is still pending.
 */
function fail(line: string): never {
  writeSync(process.stderr.fd, `${line}\n`)
  process.exit(1)
}

function failIfBroken({ permissions, monitorFault }: SensedState): void {
  const mac = systemName === 'darwin'
  if (mac && permissions.accessibility !== 'granted') fail('ptt-monitor requires Accessibility')
  if (mac && permissions.input === 'denied') fail('ptt-monitor was refused Input Monitoring')
  if (monitorFault === 'crash') fail('ptt-monitor-reason: crash')
}

/**
 * The first reason that applies is given: without permission the answer is "not-permitted", even
 * when the lid is closed too.
 */
function whyNoMicrophone({ permissions, headset, lidClosed }: SensedState): string | undefined {
  if (permissions.microphone !== 'granted') return 'not-permitted'
  if (headset) return 'wireless-input'
  return lidClosed ? 'lid-closed' : undefined
}

/** Reports the push-to-talk keys. src/main/voice/key-monitor/protocol.ts describes the lines. */
export async function run(args: string[]): Promise<void> {
  const { trigger = 'fn-control', mic } = readOptions(args).options
  const micPipe = mic ? new Socket({ fd: MIC_DESCRIPTOR, readable: false }) : undefined
  let state: SensedState | undefined
  let pressed = false
  let recording = false
  let holds = 0
  let silent = false

  const print = (line: string) => void (silent || process.stdout.write(`${line}\n`))
  const heartbeat = () =>
    print(`alive holds=${holds} cancels=0 secure=${+(state?.monitorFault === 'secure-input')}`)

  function printMods(down: boolean): void {
    if (systemName !== 'win32') print(`mods fn=${+down} ctrl=${+down}`)
    else print(trigger === 'rctrl' ? `mods ctrl=${+down}` : `mods key=${+down}`)
  }

  // A refused microphone does not undo the press: "down" has been printed already, and "up" still
  // follows, but without "mic off".
  function startRecording(now: SensedState): void {
    const refusal = whyNoMicrophone(now)
    recording = !refusal
    print(refusal ? `mic failed ${refusal}` : 'mic on')
    if (recording) mac.peer.tell('openMicrophone')
  }

  function stopRecording(): void {
    // Both the release of the keys and a "mic-stop" line lead here. Whichever comes second does
    // nothing, so "mic off" is printed once for a recording.
    if (!recording) return
    recording = false
    mac.peer.tell('closeMicrophone')
    print('mic off')
  }

  function press(now: SensedState): void {
    pressed = true
    holds += 1
    printMods(true)
    print('down')
    if (micPipe) startRecording(now)
  }

  function release(): void {
    pressed = false
    print('up')
    stopRecording()
    printMods(false)
  }

  function follow(next: SensedState): void {
    failIfBroken(next)
    const before = state
    state = next
    // Keys that are already held in the first state are not a press. They must be let go and
    // pressed again.
    if (!before) {
      print(`ready hb=${HEARTBEAT_SECONDS} trigger=${trigger}`)
      setInterval(heartbeat, HEARTBEAT_SECONDS * 1000)
      return
    }
    if (next.monitorFault !== before.monitorFault) {
      if (next.monitorFault === 'freeze') process.kill(process.pid, 'SIGSTOP')
      // Silence lasts, even if the fault is cleared later. It mutes the heartbeat and the sound as
      // well, while the process lives on.
      silent ||= next.monitorFault === 'silence'
      heartbeat()
    }
    // A press during secure input is swallowed, and stays so if that fault ends while the keys are
    // down, because `before.keysHeld` is then true. `pressed` makes sure that "up" only follows a
    // "down".
    if (next.keysHeld && !before.keysHeld && next.monitorFault !== 'secure-input') press(next)
    else if (!next.keysHeld && pressed) release()
  }

  const mac = await stay('ptt-monitor', args, {
    sensed(event) {
      if (event.kind === 'state') follow(event)
    },
    microphoneSound({ endAt, rms, b64 }) {
      if (recording && !silent) micPipe?.write(`mic ${endAt.toFixed(1)} ${rms.toFixed(6)} ${b64}\n`)
    },
  })
  if (micPipe)
    createInterface(process.stdin).on('line', (line) => line.startsWith('mic-stop') && stopRecording())
  mac.peer.tell('watchSensors')
  await new Promise(() => {})
}
