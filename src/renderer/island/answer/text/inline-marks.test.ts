import { expect, it } from 'vitest'
import { inlineParts } from './inline-marks.ts'

const partsOf = (text: string) =>
  inlineParts(text).map((part) =>
    part.kind === 'text' ? part.text : [part.kind, part.text, ...(part.kind === 'link' ? [part.url] : [])],
  )

const LOCK = 'https://en.wikipedia.org/wiki/Lock_(computer_science)'

it.each<[string, unknown[]]>([
  ['Run `git status` **now**.', ['Run ', ['code', 'git status'], ' ', ['strong', 'now'], '.']],
  ['**Use `x` and *y***', [['strong', 'Use `x` and *y*']]],
  ['an *old* _draft_, ~~gone~~', ['an ', ['em', 'old'], ' ', ['em', 'draft'], ', ', ['s', 'gone']]],
  [`See [**Lock**](${LOCK}).`, ['See ', ['link', 'Lock', LOCK], '.']],
  ['![Oslo](https://a.com/o.jpg "Harbour")', [['link', 'Oslo', 'https://a.com/o.jpg']]],
  [`(${LOCK}), <${LOCK}>`, ['(', ['link', LOCK, LOCK], '), ', ['link', LOCK, LOCK]]],
  ['[mail me](mailto:ada@a.com)', ['mail me (mailto:ada@a.com)']],
  ['请看[文档](https://a.com)', ['请看', ['link', '文档', 'https://a.com']]],
  ['共**5**个 *...*', ['共', ['strong', '5'], '个 ', ['em', '...']]],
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
    '** and `` and []()',
  ].map((text): [string, string[]] => [text, [text]]),
])('reads the marks of %j', (text, parts) => {
  expect(partsOf(text)).toEqual(parts)
})
