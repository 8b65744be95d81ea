/*
 * Pins down how inline marks in a model's text become parts to draw, and how a whole text reads
 * once its marks are gone. Most of the weight lies on telling real marks from look-alikes such as
 * globs, prices, paths and code.
 */
import { expect, it } from 'vitest'
import { inlineParts, plainLines } from './inline-marks.ts'

const partsOf = (text: string) =>
  inlineParts(text).map((part) =>
    part.kind === 'text' ? part.text : [part.kind, part.text, ...(part.kind === 'link' ? [part.url] : [])],
  )

/**
 * Ends in a parenthesis of its own, so the cases show that this one stays in the address while the
 * one around a bare link does not.
 */
const LOCK = 'https://en.wikipedia.org/wiki/Lock_(computer_science)'

// Marks inside a strong part stay in its text as written, as in the third row. The strings spread
// in at the end are look-alikes, each expected back as one unchanged text part.
it.each<[string, unknown[]]>([
  ['Run `git status` **now**.', ['Run ', ['code', 'git status'], ' ', ['strong', 'now'], '.']],
  ['Type `` `ls` `` or ``a``.', ['Type ', ['code', '`ls`'], ' or ', ['code', 'a'], '.']],
  ['**Use `x` and *y***', [['strong', 'Use `x` and *y*']]],
  ['an *old* _draft_, ~~gone~~', ['an ', ['em', 'old'], ' ', ['em', 'draft'], ', ', ['s', 'gone']]],
  [`See [**Lock**](${LOCK}).`, ['See ', ['link', 'Lock', LOCK], '.']],
  ['![Oslo](https://a.com/o.jpg "Harbour")', [['link', 'Oslo', 'https://a.com/o.jpg']]],
  [`(${LOCK}), <${LOCK}>`, ['(', ['link', LOCK, LOCK], '), ', ['link', LOCK, LOCK]]],
  ['[mail me](mailto:ada@a.com?subject=Hi)', ['mail me (ada@a.com)']],
  ['[ada@a.com](mailto:ada@a.com), [(800) 555-0199](tel:+18005550199)', ['ada@a.com, (800) 555-0199']],
  [
    '<kbd>Ctrl</kbd>+<kbd>C</kbd>, 12 m<sup>2</sup>, the 19<sup>th</sup>, $5<sup>*</sup>',
    ['Ctrl+C, 12 m², the 19th, $5*'],
  ],
  ['H<sub>2</sub>O is `H<sub>2</sub>O`', ['H₂O is ', ['code', 'H<sub>2</sub>O']]],
  ['请看[文档](https://a.com)', ['请看', ['link', '文档', 'https://a.com']]],
  ['共**5**个 *...*', ['共', ['strong', '5'], '个 ', ['em', '...']]],
  [
    '见 https://a.com/文档。（https://b.com/x）',
    [
      '见 ',
      ['link', 'https://a.com/文档', 'https://a.com/文档'],
      '。（',
      ['link', 'https://b.com/x', 'https://b.com/x'],
      '）',
    ],
  ],
  [
    'https://a.com에서 https://a.com/東京',
    [
      ['link', 'https://a.com', 'https://a.com'],
      '에서 ',
      ['link', 'https://a.com/東京', 'https://a.com/東京'],
    ],
  ],
  ['1\\. A\\&B\\!, red,\\\nblue', ['1. A&B!, red,\nblue']],
  ['It is $\\boxed{42}$.', ['It is 42.']],
  ['one<br>two[^1]', ['one\ntwo[1]']],
  ['$O(n)$, the $n$th', ['O(n), the nth']],
  ['from $5 to \\$6, where $x_1^2$ is 4', ['from $5 to $6, where x₁² is 4']],
  ...[
    '2 ** 3 ** 4 and 5 * 6 * 7 and 2*3*4',
    'a**2 + b**2, src/*.ts and src/*.js, 5 €*, 6 €*',
    'handlers[0](event) and [^a-z]',
    'Luigi ($$), Chez Anna ($$$), Ben ($$)',
    '$HOME_DIR/$USER and $LOG_DIR:$PATH',
    'f(**options, *rest) and **/*.ts',
    'my_notes_old.txt and __init__',
    'C:\\Users\\_ada_\\$notes and \\\\server\\_a_\\b',
    'US$ 5 and A$ 6',
    'notes\\.env, \\d+\\.\\d+, docker run \\\n  -p 80:80',
    '** and `` and []()',
  ].map((text): [string, string[]] => [text, [text]]),
])('reads the marks of %j', (text, parts) => {
  expect(partsOf(text)).toEqual(parts)
})

it('shows a text without marks as it was written, with its ranges and its numbers', () => {
  // Ranges such as "$5–$10" must not be taken for a formula. The rule disappears and the blank
  // lines around it shrink to one, while list numbers stay and the hyphen of an item becomes a
  // bullet.
  const text =
    '```sh\nls\n```\n## Hours\n1. **Shop**: 10 AM – 6 PM\n2. *Bar*: $5–$10\n\n---\n\n- `ls`\n> See [it](https://a.com)\n> 50%'
  expect(plainLines(text)).toBe('ls\nHours\n1. Shop: 10 AM – 6 PM\n2. Bar: $5–$10\n\n• ls\nSee it\n50%')
})
