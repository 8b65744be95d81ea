import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { envSecretValues, parseEnv, redactedEnv } from './environment-file.ts'
import { summarizeJsonOutput } from './json-summary.ts'
import { listOptions, listProject } from './list-project.ts'
import { projectSecretMask } from './project-secrets.ts'

function folderWith(files: Record<string, string>): string {
  const root = tempFolder()
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  return root
}

const ENV = `# shop
export PORT = 3000
NEXT_PUBLIC_API=https://ada:pa55word99@api.example.com/v1 # both
STRIPE_KEY="abc12345678" trailing
PEM="-----BEGIN KEY-----
line-one-of-key
-----END KEY-----"
EMPTY=
SLACK_WEBHOOK_URL=https://hooks.example.com/T1/B2/xyz
NODE_ENV=production
`

it('reads an environment file, hides its private values and finds them for the mask', () => {
  expect(parseEnv(ENV)).toHaveLength(7)
  expect(redactedEnv(ENV, '.env').split('\n').slice(1)).toEqual([
    'PORT=3000',
    'NEXT_PUBLIC_API=https://[hidden]@api.example.com/v1',
    'STRIPE_KEY=(set, value hidden)',
    'PEM=(set, value hidden)',
    'EMPTY=(empty)',
    'SLACK_WEBHOOK_URL=(set, value hidden)',
    'NODE_ENV=production',
  ])
  expect(envSecretValues(ENV)).toEqual([
    'https://hooks.example.com/T1/B2/xyz',
    'line-one-of-key',
    'abc12345678',
    'pa55word99',
  ])
})

it("masks the secrets of the project's folder and of those above it, as far as the repository's top", () => {
  const top = folderWith({
    '.env': 'SIGNING=outside12345',
    'repo/.git/HEAD': '',
    'repo/.env.local': 'SIGNING=abcdefgh12345',
    'repo/.env.example': 'SIGNING=put-yours-here',
    'repo/packages/web/.env': 'SESSION=abcdefgh',
  })
  const mask = projectSecretMask(join(top, 'repo/packages/web'))
  expect(mask('abcdefgh12345 abcdefgh put-yours-here outside12345')).toBe(
    '[hidden] [hidden] put-yours-here outside12345',
  )
})

it('lists level by level, in pages, without links and hidden entries', async () => {
  const root = folderWith({ 'b.ts': '', 'a/x.ts': '', 'a/deep/y.ts': '', 'z/secret.key': '', 'z/q.md': '' })
  symlinkSync(root, join(root, 'loop'))
  const list = (input: Record<string, unknown>) =>
    listProject(root, (path) => path.endsWith('.key'), listOptions(input))
  expect(await list({})).toBe('a/\nb.ts\nz/')
  expect(await list({ depth: 2 })).toBe('a/\nb.ts\nz/\na/deep/\na/x.ts\nz/q.md')
  expect(await list({ depth: 9, glob: '*.TS' })).toBe('b.ts\na/x.ts\na/deep/y.ts')
  expect(await list({ depth: 3, glob: 'a/**/*.{ts,md}' })).toBe('a/x.ts\na/deep/y.ts')
  expect(await list({ limit: 2 })).toBe('a/\nb.ts\n[Showing 1 to 2 of 3; next page with offset 2.]')
  expect(await list({ offset: 5 })).toBe('(empty folder)\n[Showing none of 3.]')
  expect(() => listOptions({ glob: null })).toThrow('glob must be one short pattern')
})

it('summarises a long JSON output within the limit, and says how much is missing', () => {
  const rows = Array.from({ length: 500 }, (_, id) => ({
    id,
    name: `pod-${id}`,
    labels: { a: 1 },
    ready: true,
  }))
  const summary = summarizeJsonOutput(JSON.stringify(rows, null, 2), 4000)!
  expect(summary.length).toBeLessThanOrEqual(4000)
  expect(summary).toMatch(
    /^\[JSON output with 500 items, shown as one line each \(fields: id, name.*\)\. Every entry is listed up to \d+; \d+ more were cut for length\. Rerun with a filter for the rest\.\]\n1: id=0, name=pod-0/,
  )
  expect(summarizeJsonOutput('[1, 2]', 4000)).toBeUndefined()
})
