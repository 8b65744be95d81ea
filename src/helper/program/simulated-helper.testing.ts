// A helper whose system only writes into the file JARN_LOG what it is asked to do.
import { appendFileSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import type { HelperReplies } from '../../shared/desktop/helper/commands.ts'
import type { Back } from './back.ts'
import { chordText } from './keys.ts'
import { runProgram } from './run-program.ts'

const log = (line: string) => appendFileSync(process.env.JARN_LOG!, `${line}\n`)
const display = { id: 1, x: 0, y: 0, w: 100, h: 100 } as HelperReplies['displays']['displays'][number]
/** The beginning of a JPEG file with 100 times 100 pixels. */
const PICTURE = Buffer.from([0xff, 0xd8, 0xff, 0xc0, 0, 11, 8, 0, 100, 0, 100, 1, 1, 0x11, 0])
const app = { name: 'Notes', bundle: 'notes', pid: 7 }

const back: Back = {
  system: 'darwin',
  isTrusted: () => true,
  permissions: {
    check: () => ({ ax: 'granted', screen: 'granted', input: 'denied', mic: 'denied' }),
    request: async () => ({ granted: true, status: 'granted' }),
  },
  windows: {
    list: async () => ({ windows: [], titles: true, axTrusted: true, displays: [display] }),
    displays: async () => ({ displays: [display] }),
    front: async () => display,
    raise: async () => ({ method: 'raise' }),
  },
  followDisplay: async () => ({ picture: async () => PICTURE, close() {} }),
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
  more: {
    // The recogniser holds up its process, here until the test has written into the log.
    ocr({ input }) {
      log(`read ${Buffer.from(input, 'base64').length} bytes`)
      while (!readFileSync(process.env.JARN_LOG!, 'utf8').includes('go on'));
      return {
        ok: true,
        width: 100,
        height: 100,
        lines: [{ text: 'Save', x: 1, y: 2, w: 3, h: 4, words: [] }],
      }
    },
  },
}

void runProgram(back)
