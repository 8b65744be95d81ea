/*
 * Checks that the details of asks are kept, cut to size, expired and collected, and that a picture
 * of the screen is shrunk until it fits. The picture tests run against a stubbed `Image` and
 * `document`, where a picture is nothing but a size and a string length. The ring is module state
 * that outlives a test, so the asks of each test have their own ids. Its expiry is checked by
 * moving a fake date instead of waiting.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { collectDiagDetail, entry, noteDiagAskText, noteDiagRoute, noteDiagSpoken } from './detail-ring.ts'
import { downscaleFrame } from './downscale-frame.ts'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** Stubs a page whose pictures have this size, and this many characters at the best quality. */
function pictures(width: number, height: number, chars: number) {
  const drawn: string[] = []
  vi.stubGlobal(
    'Image',
    class {
      src = ''
      naturalWidth = width
      naturalHeight = height
      async decode() {
        // Like a real image, it rejects a source that isn't a base64 picture, so the prefix added
        // to a bare 'AAAA' is tested too.
        if (!/^data:image\/\w+;base64,\w/.test(this.src)) throw new Error('no picture')
      }
    },
  )
  vi.stubGlobal('document', {
    createElement: () => ({
      width: 0,
      height: 0,
      getContext: () => ({ drawImage() {} }),
      toDataURL(type: string, quality: number) {
        drawn.push(`${this.width}x${this.height} ${quality}`)
        // The prefix counts towards the length: 1000 characters at quality 0.6 give a URI of
        // exactly 600.
        return `data:${type};base64,`.padEnd(Math.round(chars * quality), 'x')
      },
    }),
  })
  return drawn
}

// The limit is 600 characters. At 2000, the tries are 1200, 900 and 600 long, so the third is the
// first that fits. The line of 5000x1 would round to a height of 0, and is kept at 1.
test.each([
  ['a wide screen', 3000, 1000, 1000, ['1024x341 0.6']],
  ['a small one', 800, 600, 1000, ['800x600 0.6']],
  ['one that is hard to press', 800, 600, 2000, ['800x600 0.6', '800x600 0.45', '800x600 0.3']],
  ['a line', 5000, 1, 1000, ['1024x1 0.6']],
])('shrinks a picture of %s as far as necessary', async (_, width, height, chars, tries) => {
  const drawn = pictures(width, height, chars)
  expect(await downscaleFrame('AAAA', 600)).toMatch(/^data:image\/jpeg;base64,x/)
  expect(drawn).toEqual(tries)
})

test('returns undefined for a picture that can’t be loaded', async () => {
  expect(await downscaleFrame('AAAA')).toBeUndefined()
  pictures(800, 600, 100_000)
  // Even the lowest quality, 0.2, leaves 20,000 characters.
  expect(await downscaleFrame('AAAA', 600)).toBeUndefined()
  expect(await downscaleFrame('data:text/plain,x')).toBeUndefined()
  pictures(0, 0, 10)
  expect(await downscaleFrame('AAAA')).toBeUndefined()
})

test('keeps the details of a few recent asks', async () => {
  // Only the date is faked, so promises and real timers still run while details are collected.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  noteDiagAskText('old', 'voice', 'what was that')
  vi.setSystemTime(10 * 60_000)
  for (let n = 0; n < 4; n++) entry(`ask${n}`)
  noteDiagAskText('ask3', 'typed', 'open my notes')
  noteDiagRoute('ask3', 'local-open', 'notes')
  // Ten lines more than are kept. The first differs in `viaRealtime`, so `spoken[1]` also shows
  // that the earliest lines stay and the later ones are dropped.
  for (let n = 0; n < 50; n++)
    noteDiagSpoken('ask3', 'a kind of more than two dozen characters', 'x'.repeat(900), n > 0)
  noteDiagSpoken('', 'answer', 'nobody asked', false)
  entry('ask3')!.trace.push({ click: [1, 2] })

  const details = await collectDiagDetail(['old', 'ask0', 'ask3', 'unknown'])
  expect(Object.keys(details)).toEqual(['old', 'ask0', 'ask3'])
  expect(details.old).toMatchObject({ at: 0, source: 'voice', askText: 'what was that' })
  const { spoken, ...ask3 } = details.ask3!
  // `toEqual` ignores the `screenshot` key, which is undefined because no loop was passed.
  expect(ask3).toEqual({
    askId: 'ask3',
    at: 600_000,
    source: 'typed',
    askText: 'open my notes',
    route: 'local-open',
    routeReason: 'notes',
    frontmostByTurn: [],
    trace: [{ click: [1, 2] }],
  })
  expect(spoken).toHaveLength(40)
  expect(spoken[1]).toEqual({ kind: 'a kind of more than two ', text: 'x'.repeat(600), viaRealtime: true })

  // One millisecond past the 30 minutes of 'old', while 'ask0' is only 20 minutes old.
  vi.setSystemTime(30 * 60_000 + 1)
  expect(Object.keys(await collectDiagDetail(['old', 'ask0']))).toEqual(['ask0'])
  // With the four asks that are left this makes 21, one over the limit of 20, so the oldest,
  // 'ask0', goes.
  for (let n = 0; n < 17; n++) entry(`more${n}`)
  expect(Object.keys(await collectDiagDetail(['ask0', 'ask1', 'ask3']))).toEqual(['ask1', 'ask3'])
})

test('adds the steps, the apps and the last picture of an ask from the record of the loop', async () => {
  pictures(800, 600, 1000)
  noteDiagAskText('acted', 'typed', 'send it')
  noteDiagAskText('gone', 'typed', 'send it too')
  const step = { id: 's1', tool: 'computer', target: 'Send', effect: 'send', state: 'verified' }
  const recorded = (record: unknown) => async (askId: string) => {
    // A log that can't be read must cost the ask only its steps, apps and picture, not its words
    // or the other asks.
    if (askId === 'gone') throw new Error('no record')
    return record as never
  }
  const details = await collectDiagDetail(['acted', 'gone'], {
    receipt: recorded({ steps: [step], apps: ['Chat'] }),
    picture: recorded('data:image/jpeg;base64,AAAA'),
  })
  expect(details.acted).toMatchObject({
    trace: [step],
    frontmostByTurn: ['Chat'],
    screenshot: expect.stringMatching(/^data:image\/jpeg/),
  })
  expect(details.gone).toMatchObject({ trace: [], frontmostByTurn: [], screenshot: undefined })
})
