import { describe, expect, test } from 'vitest'
import { isToken, MAX_DEPTH, MAX_ITEMS, MAX_KEYS, redactText, scrubBag, scrubValue } from './scrub.ts'

describe('redactText', () => {
  test.each([
    ['', ''],
    ["open '/Users/anna/Library/Application Support/Jarn/a.json' failed", "open '~/[path-redacted]' failed"],
    ['at run (file:///Users/anna/app/main.js:12:4)', 'at run (file://~/[path-redacted]:12:4)'],
    ['/home/anna/notes.txt and ~/Desktop/plan.pdf', '~/[path-redacted] and ~/[path-redacted]'],
    ['C:\\Users\\Anna Lee\\AppData\\x.log:3', '~\\[path-redacted]:3'],
    ['{"path":"C:\\\\Users\\\\anna\\\\x"}', '{"path":"~\\[path-redacted]"}'],
    ['no /Users/anna/my tax.pdf so none', 'no ~/[path-redacted] so none'],
    ['/Users/anna/Meine Bücher/Shot 2025-01-31 at 09.15.02.png is gone', '~/[path-redacted] is gone'],
    ["scandir '/Users/anna/My Taxes' failed", "scandir '~/[path-redacted]' failed"],
    ['/Users/anna/a.json broke main.js', '~/[path-redacted] broke main.js'],
    ["/Users/anna/x doesn't exist. Try again", "~/[path-redacted] doesn't exist. Try again"],
    ['C:\\Users\\anna\\my tax.pdf is gone', '~\\[path-redacted] is gone'],
    ['C:/Users/anna/x', '~\\[path-redacted]'],
    [
      'at run (C:\\Users\\anna\\AppData\\Local\\Programs\\Jarn\\resources\\app.asar\\out\\main\\index.js:9:4)',
      'at run (~\\[path-redacted]\\app.asar\\out\\main\\index.js:9:4)',
    ],
    ['cat /mnt/c/Users/anna/x /c/Users/anna/y', 'cat ~/[path-redacted] ~/[path-redacted]'],
    [
      'https://jarn.test/recover?email=anna%40example.com',
      'https://jarn.test/recover?email=[email-redacted]',
    ],
    ['https://jarn.test/home/page', 'https://jarn.test/home/page'],
    ["open '/Volumes/Backup/My Taxes/to Ada.pdf' failed", "open '[path-redacted]' failed"],
    ['at run (/Volumes/Jarn/Jarn.app/app.asar/main.js:9:4)', 'at run ([path-redacted]/app.asar/main.js:9:4)'],
    ['D:\\Clients\\offer.docx is gone', '[path-redacted] is gone'],
    ['\\\\nas\\Clients\\offer.docx is gone', '[path-redacted] is gone'],
    ['C:\\Clients\\Ada Ray\\offer.docx is gone', '[path-redacted] is gone'],
    ['https://jarn.test/media/a and C:\\Windows\\x.dll', 'https://jarn.test/media/a and C:\\Windows\\x.dll'],
    [
      `Unexpected token 'D', "Dear "Ada","... is not valid JSON`,
      `Unexpected token 'D', "[text-redacted]" is not valid JSON`,
    ],
    ['/private/var/folders/zz/abc/T/shot.png gone', '[tmp-path-redacted] gone'],
    ['mail jörg.o+x@mail.example.com, not react@19.3.1', 'mail [email-redacted], not react@19.3.1'],
    ['src="data:image/png;base64,iVBORw0KGgo=" alt', 'src="[image-data-redacted]" alt'],
    [`blob ${'aB3+'.repeat(50)}`, 'blob [binary-data-redacted]'],
  ])('%j becomes %j', (text, clean) => {
    expect(redactText(text)).toBe(clean)
  })

  test('replaces an overlong text with its length instead of truncating it', () => {
    expect(redactText('x'.repeat(2000), 1024)).toBe('[redacted-2000-chars]')
    expect(redactText('many words '.repeat(10_000))).toBe('[redacted-110000-chars]')
    expect(redactText(`${'/Users/anna/'.repeat(200)} is gone`, 40)).toBe('~/[path-redacted] is gone')
  })
})

test('distinguishes an identifier from free text', () => {
  expect(['updater.error', 'jarn@1.2.0', '[redacted-130-chars]', 'Cmd+Alt+J'].every(isToken)).toBe(true)
  expect(['', 'two words', '秘密の文章です', "it's"].some(isToken)).toBe(false)
})

test('keeps only the short values of a record', () => {
  const facts = {
    exitCode: 1,
    packaged: true,
    reason: 'crashed',
    detail: 'two words',
    ratio: Number.POSITIVE_INFINITY,
    missing: null,
    run: () => 1,
    pixels: new Uint8Array(9),
    password: 'hunter2',
    login: { user: 'ada', pass: 'hunter2' },
    'anna@mail.example.com': 1,
    items: Array.from({ length: MAX_ITEMS + 3 }, (_, i) => i),
  }
  expect(scrubBag(facts)).toEqual({
    exitCode: 1,
    packaged: true,
    reason: 'crashed',
    pixels: '[binary-omitted]',
    password: '[redacted]',
    login: { user: 'ada', pass: '[redacted]' },
    '[email-redacted]': 1,
    items: [...Array(MAX_ITEMS).keys(), '[+3-more]'],
  })
  expect(scrubBag({ detail: 'two words' }, 100, 0, false)).toEqual({ detail: 'two words' })
  expect(scrubBag('text')).toEqual({})
  const wide = Object.fromEntries(Array.from({ length: MAX_KEYS + 9 }, (_, i) => [`k${i}`, i]))
  expect(Object.keys(scrubBag(wide))).toHaveLength(MAX_KEYS)
})

test('omits values that are nested too deeply or are circular', () => {
  const circle: Record<string, unknown> = { n: 1 }
  circle.again = circle
  let value = scrubValue(circle, 100, 0, true) as Record<string, unknown>
  for (let depth = 1; depth < MAX_DEPTH; depth++) value = value.again as Record<string, unknown>
  expect(value).toEqual({ n: 1, again: '[nested]' })
})
