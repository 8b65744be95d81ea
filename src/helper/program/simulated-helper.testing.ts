// A helper whose system only writes into the file JARN_LOG what it is asked to do.
import { appendFileSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Back } from './back.ts'
import { chordText } from './keys.ts'
import { runProgram } from './run-program.ts'

const log = (line: string) => appendFileSync(process.env.JARN_LOG!, `${line}\n`)
const app = { name: 'Notes', bundle: 'notes', pid: 7 }

const back: Back = {
  system: 'darwin',
  isTrusted: () => true,
  apps: { front: async () => app, running: async () => ({ apps: [app] }) },
  elements: {
    // A call into the system holds up the whole process, for ever when the app hangs.
    async dump({ pid }) {
      log('dump')
      while (pid === 1);
      return { elements: [], partial: false }
    },
    focused: async () => undefined,
    around: async () => [],
  },
  keyboard: {
    press: async (chord) => log(`press ${chordText(chord)}`),
    hold: async (chord) => log(`hold ${chordText(chord)}`),
    release: async (chord) => log(`release ${chordText(chord)}`),
    type: async (character) => log(`type ${character}`),
  },
  keyWatch: {
    async start(changed) {
      for (const key of ['fn', 'ctrl'] as const) changed(key, true)
      while (!readFileSync(process.env.JARN_LOG!, 'utf8').includes('open')) await sleep(50)
      // The sound that was reported before arrives meanwhile.
      await sleep(300)
      changed('fn', false)
    },
    isHidden: () => false,
  },
  microphone: {
    async open(heard) {
      heard({ endAt: 1, rms: 0.5, b64: 'AAAA' })
      log('open')
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2000)
    },
    close: () => log('close'),
  },
  pointer: {
    place: () => ({ x: 0, y: 0 }),
    move: async () => {},
    click: async () => {},
    press: async (_at, button) => log(`press ${button}`),
    release: async (_at, button) => log(`release ${button}`),
    scroll: async () => {},
  },
}

void runProgram(back)
