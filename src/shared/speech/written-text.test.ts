/*
 * Checks the steps that turn written text into plain or spoken text: markdown, citations, links,
 * formulas, code tokens and the lead of an answer. The tables pair texts that look alike but need
 * different treatment, so a pattern made wider for one row tends to break its neighbour. The
 * functions are called one by one, not as a chain.
 */
import { expect, test } from 'vitest'
import { answerLeadForSpeech } from './answer-lead.ts'
import { toSpokenText } from './audio-tags.ts'
import { sayCodeToken } from './code-tokens.ts'
import { latexToText } from './latex.ts'
import { toPlainText } from './plain-text.ts'
import { speakableTokens } from './speakable-tokens.ts'
import { extractUrlsFromText, stripUrls } from './urls.ts'

// A dash closes up between the ends of a range, as in "10 AM – 6 PM", but turns into a comma
// between unlike things, as in "iPhone 15 – $799". List numbers go, yet the "24." of a date stays,
// and "> 50%" is a comparison, not a quote.
test.each([
  [undefined, ''],
  [
    '# Title\r\n> quoted\n- **bold** and _slanted_\n2. ~~old~~ `code`',
    'Title\nquoted\nbold and slanted\nold code',
  ],
  ['```sh\nls -l\n```\nafter', 'ls -l\nafter'],
  ['**Read [the docs](https://example.com/a_b).**', 'Read the docs.'],
  ['See **https://example.com/_a_/*b*/c**, then stop', 'See https://example.com/_a_/*b*/c, then stop'],
  ['2*3*4 and user_id_field', '2*3*4 and user_id_field'],
  ['src/*.ts, lib/*.js, *now*', 'src/*.ts, lib/*.js, now'],
  ['the *.env* file', 'the .env file'],
  ['Open Monday – Friday, 10 AM – 6 PM, $5–$10 – cash', 'Open Monday–Friday, 10 AM–6 PM, $5–$10, cash'],
  ['iPhone 15 – $799, at 3 pm – 15 minutes', 'iPhone 15, $799, at 3 pm, 15 minutes'],
  ['3 — 5, A–Z, fast — and cheap —', '3–5, A–Z, fast, and cheap'],
  ['Done. , next ,', 'Done. next'],
  ['24. Dezember', '24. Dezember'],
  ['1. Open it\n2. Save it', 'Open it\nSave it'],
  ['> 50% agree', '> 50% agree'],
  ['> In\n> 2020 it rained', 'In\n2020 it rained'],
  ['Edit the .env file , please .', 'Edit the .env file, please.'],
])('toPlainText(%j) is %j', (text, plain) => {
  expect(toPlainText(text)).toBe(plain)
})

// A number in brackets counts as a citation after a statement. It stays where it is an index, a
// page or a choice that the user is to make.
test.each([
  ['It is Canberra.[1] It was founded in 1913 [2][3].', 'It is Canberra. It was founded in 1913.'],
  ['It is Canberra. [1] It was founded in 1913.', 'It is Canberra. It was founded in 1913.'],
  ['It is Canberra [1](https://a.example/b).', 'It is Canberra.'],
  ['It is at 350 Fifth Ave., 21st Floor.', 'It is at 350 Fifth Ave., 21st Floor.'],
  ['Read items[0], then stop.', 'Read items[0], then stop.'],
  ['Choose [1], [2] or [3].', 'Choose [1], [2] or [3].'],
  ['Go to page [2].', 'Go to page [2].'],
  ['Save it? [1] Yes [2] No', 'Save it? [1] Yes [2] No'],
  ['Pick one. [1] Yes [2] No', 'Pick one. [1] Yes [2] No'],
])('toSpokenText(%j) is %j', (text, spoken) => {
  expect(toSpokenText(text)).toBe(spoken)
})

test('extractUrlsFromText labels links, skips repeats and other schemes, and obeys the limit', () => {
  // The bare address comes first in the text but last in the result, because markdown links are
  // collected first. The default limit of 3 then shuts out e.example.
  const text =
    'At (https://www.b.example/x_(y)). See [Docs](https://a.example/p_(q)), [https://c.example](https://c.example), ' +
    'https://c.example/ and ftp://d.example or https://e.example'
  expect(extractUrlsFromText(text)).toEqual([
    { label: 'Docs', url: 'https://a.example/p_(q)' },
    { label: 'c.example', url: 'https://c.example/' },
    { label: 'b.example', url: 'https://www.b.example/x_(y)' },
  ])
  expect(extractUrlsFromText(text, 0)).toEqual([])
})

test.each([
  ['It rains (bbc.com, met.gov.uk).', 'It rains.'],
  ['It is hot: https://a.example/Mercury_(planet).', 'It is hot:'],
  ['It is rated well (4.5) by guests.', 'It is rated well (4.5) by guests.'],
  ['One turn0search3 two【4:0†source】', 'One two'],
  ['Read [this](https://a.example) (source: https://b.example).\nSources:', 'Read this.'],
])('stripUrls(%j) is %j', (text, stripped) => {
  expect(stripUrls(text)).toBe(stripped)
})

// Nested fractions keep their parentheses, as the order of division would change without them. An
// escaped "\(a\)" is a formula in one row and a clause mark in another, so the words around it
// decide. Shell escapes and Windows paths must pass unchanged.
test.each([
  ['$5 or $10', '$5 or $10'],
  ['So $E=mc^2$ holds', 'So E = mc² holds'],
  [String.raw`\[\frac{a+b}{2} \le \sqrt[3]{x_1}\]`, '(a+b)/2 ≤ ∛(x₁)'],
  [String.raw`$$\frac{\frac{1}{2}}{x^{k+1}}$$`, '(1/2)/(x^(k+1))'],
  [String.raw`about 2 \times \pi here`, 'about 2 × π here'],
  [String.raw`\(50\%\) of \(\{1, 2\}\), $3 + 4 = 7$`, '50% of {1, 2}, 3 + 4 = 7'],
  [String.raw`\(P(A \mid B)\), \(x \in\mathbb{R}\)`, 'P(A | B), x ∈ R'],
  [String.raw`\(a\) is a side of \(ABC\), CO\(_2\) at 5\(^\circ\)C`, 'a is a side of ABC, CO₂ at 5°C'],
  [
    String.raw`\(a\) The tenant pays \(monthly\), see 2\(b\) and \[1\]`,
    '(a) The tenant pays (monthly), see 2(b) and [1]',
  ],
  [String.raw`cd Notes\ \(2\) or sed 's/\(.*\)/x/'`, String.raw`cd Notes\ \(2\) or sed 's/\(.*\)/x/'`],
  [String.raw`It is in C:\Users\sam\notes`, String.raw`It is in C:\Users\sam\notes`],
])('latexToText(%j) is %j', (text, plain) => {
  expect(latexToText(text)).toBe(plain)
})

// The words around a token matter: "the" is added only if no article or "your" precedes, and
// "file" only if it does not follow.
test.each([
  ['--dry-run', '', '', 'dry run'],
  ['NODE_ENV', '', '', 'node env'],
  ['pwd', '', '', 'P W D'],
  ['git add --all src/app/main.ts', '', '', 'git add all main.ts'],
  ['.env', 'edit ', '', 'the dot env file'],
  ['.env', 'edit your ', '', 'dot env file'],
  ['.env', 'edit the ', ' file', 'dot env'],
  ['tsc', 'run the ', '', 'TypeScript compiler'],
])('sayCodeToken(%j) between %j and %j is %j', (token, before, after, said) => {
  expect(sayCodeToken(token, before, after)).toBe(said)
})

test.each([
  ['I changed ~/code/app/index.ts and/or src/a/b.ts.', 'I changed index.ts and/or b.ts.'],
  ['See https://example.com/a/b.html for `snake_case`.', 'See https://example.com/a/b.html for snake case.'],
  ['Unverified (needs_user): ENOENT [[done]].', 'Unconfirmed: file not found.'],
  ['I stopped here. It timed out. I paused here.', 'I stopped here. It timed out.'],
  ['.', ''],
])('speakableTokens(%j) is %j', (text, said) => {
  expect(speakableTokens(text)).toBe(said)
})

test('answerLeadForSpeech keeps operators and drops code and emphasis', () => {
  expect(answerLeadForSpeech('In **C#**, 2*3 > 5.\n```\ncode\n```')).toBe('In C#, 2*3 > 5.')
})

test('answerLeadForSpeech cuts at a sentence end and restores a lost number', () => {
  const answer = 'The shop opens in the morning. It is a quiet and pleasant place. Entry costs 12 euros.'
  expect(answerLeadForSpeech(answer, 50, false)).toBe('The shop opens in the morning.')
  // The two sentences have 52 characters together, so the restored number may exceed the limit of
  // 50. The middle sentence holds no figure and stays out.
  expect(answerLeadForSpeech(answer, 50)).toBe('The shop opens in the morning. Entry costs 12 euros.')
})
