/*
 * Checks how `splitProse` cuts an answer into prose and code blocks, mostly where fences are
 * nested, indented, unclosed or followed by text.
 */
import { expect, test } from 'vitest'
import { splitProse } from './prose.ts'

test('removes the indent of a fence in a list, and lets a longer fence hold a shorter one', () => {
  // The fence is indented by 3 spaces, so the line with 5 keeps 2.
  const code = '1. Do:\n   ```sh\n   if x\n     y\n   ```\n````md\n```js\n1\n```\n````'
  expect(splitProse(code)).toEqual([
    { kind: 'prose', text: '1. Do:' },
    { kind: 'code', language: 'sh', code: 'if x\n  y' },
    { kind: 'code', language: 'md', code: '```js\n1\n```' },
  ])
})

test('cuts prose around closed fences and drops empty blocks', () => {
  // A block without a language is called "code", and the last fence never closes, so it stays in
  // the prose.
  expect(splitProse('Run:\n```Bash\n ls\n```\nor ```ls -l``` ```\n\n``` done ```open')).toEqual([
    { kind: 'prose', text: 'Run:' },
    { kind: 'code', language: 'bash', code: ' ls' },
    { kind: 'prose', text: 'or' },
    { kind: 'code', language: 'code', code: 'ls -l' },
    { kind: 'prose', text: 'done ```open' },
  ])
})

// A fence inside the code must not end the block early.
test.each([
  ['a README with a block of its own', 'markdown', '# App\n```bash\nnpm i\n```\n## Use\nnpm start'],
  ['three backticks within a line', 'python', 'find(r"```(\\w+)", """ ``` """)\nprint()'],
])('keeps code that holds %s in one piece', (_, language, code) => {
  expect(splitProse(`\`\`\`${language}\n${code}\n\`\`\`\nDone.`)).toEqual([
    { kind: 'code', language, code },
    { kind: 'prose', text: 'Done.' },
  ])
})

// In the last row the empty block after the full stop is dropped.
test.each([
  ['```\nnpm i\n```Then start it.', 'Then start it.'],
  ['```\nnpm i``` then start it.', 'then start it.'],
  ['```\nnpm i\n```.\n```\n```', '.'],
])('ends the code where text follows its closing fence: %j', (text, prose) => {
  expect(splitProse(text)).toEqual([
    { kind: 'code', language: 'code', code: 'npm i' },
    { kind: 'prose', text: prose },
  ])
})

test.each(['```ts:src/a.ts', '```ts {1,3}', '~~~ts'])(
  'reads the language of a block that opens with %s',
  (opening) => {
    // The closing fence repeats the first three characters of the opening, so `~~~` is closed by
    // `~~~`.
    const code = `${opening}\nlet a\n${opening.slice(0, 3)}`
    expect(splitProse(code)).toEqual([{ kind: 'code', language: 'ts', code: 'let a' }])
  },
)
