import { expect, test } from 'vitest'
import { splitProse } from './prose.ts'

test('cuts prose around closed fences and drops empty blocks', () => {
  expect(splitProse('Run:\n```Bash\n ls\n```\nor ```ls -l``` ```\n\n``` done ```open')).toEqual([
    { kind: 'prose', text: 'Run:' },
    { kind: 'code', language: 'bash', code: ' ls' },
    { kind: 'prose', text: 'or' },
    { kind: 'code', language: 'code', code: 'ls -l' },
    { kind: 'prose', text: 'done ```open' },
  ])
})
