/*
 * Checks the practice versions of the system's tools through runTool, the same entry that a caller
 * uses. Each case passes arguments and perhaps standard input, then looks at the exit code and the
 * two outputs. For "open", a small stub of the Mac notes what it was asked to do. The files that
 * the tools read or sign lie in one temporary folder, which is deleted after the last test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import type { MacForTools } from './deps.ts'
import { runTool } from './system-tools.ts'

const folder = mkdtempSync(join(tmpdir(), 'jarn-tools-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

let done: string[]
/**
 * Has just the members that these cases reach; the cast hides the rest. A case that needs the
 * screen, such as "open -g" with a web address, would need more here.
 */
const mac = {
  state: () => ({ systemVersion: '15.5' }),
  async openApp(app: string) {
    if (app !== 'Notes') throw new Error('no such app')
    done.push(`app ${app}`)
  },
  async openAddress(address: string) {
    if (address.startsWith('odd:')) throw new Error('nobody opens it')
    done.push(address)
  },
} as unknown as MacForTools
const run = (tool: string, args: string[], input = '') =>
  runTool(mac, { tool: `/usr/bin/${tool}`, args, input })

// The stub is shared between tests, so its notes start empty for each.
beforeEach(() => {
  done = []
})

// Each row holds the arguments, the exit code and the expected notes. "-g" with the jarn address
// still reaches openAddress, since only web pages are opened behind. What follows "--args" must
// leave no note.
test.each([
  [['https://example.com'], 0, ['https://example.com']],
  [['-g', 'jarn://open'], 0, ['jarn://open']],
  [['-b', 'Notes'], 0, ['app Notes']],
  [['-a', 'Notes', 'https://example.com', '--args', '--new'], 0, ['app Notes', 'https://example.com']],
  [['-a', 'Nothing', 'https://example.com'], 1, []],
  [['odd:thing'], 1, []],
  [['/no/such/file'], 1, []],
  [[], 1, []],
])('open %j', async (args, code, does) => {
  const result = await run('open', args)
  expect(result.code).toBe(code)
  // A message on the error output must appear exactly when the tool fails.
  expect(result.stderr !== '').toBe(code !== 0)
  expect(done).toEqual(does)
})

test('a script that the Mac does not know fails, however it is given', async () => {
  const file = join(folder, 'script.scpt')
  writeFileSync(file, 'beep 3')
  // The three forms are a script in an option, in a file and on standard input. The word "value"
  // is an argument for the script and must not be taken for a file.
  for (const [args, input] of [
    [['-l', 'JavaScript', '-e', 'beep 3', 'value']],
    [[file]],
    [['-', 'value'], 'beep 3'],
  ] as const) {
    const result = await run('osascript', [...args], input)
    expect(result).toMatchObject({ code: 1, stderr: expect.stringContaining('beep 3') })
  }
})

test.each(['program', 'Bundle.app'])('codesign reports whether %s is what was signed', async (name) => {
  const path = join(folder, name)
  // For a bundle the code lies in a file within the folder, while the plain program is itself that
  // file.
  const inside = name.endsWith('.app') ? join(path, 'Contents', 'main') : path
  mkdirSync(join(inside, '..'), { recursive: true })
  writeFileSync(inside, 'code')
  const verify = () => run('codesign', ['--verify', '--strict', path])

  // The steps build on each other: unsigned, then signed, then changed after signing. Each state
  // has its own answer.
  expect(await verify()).toMatchObject({ code: 1, stderr: expect.stringContaining('not signed at all') })
  await run('codesign', ['--force', '--sign', 'practice', path])
  expect(await verify()).toEqual({ code: 0, stdout: '', stderr: '' })
  const described = await run('codesign', ['-d', '--verbose=4', path])
  expect(described.stderr).toMatch(/^CDHash=[\da-f]{40}$/m)

  // Changing the content without signing again must break the signature.
  writeFileSync(inside, 'other')
  expect(await verify()).toMatchObject({ code: 1, stderr: expect.stringContaining('invalid signature') })
})

test('the helper carries its signature: code-signature.ts signs it after a change', async () => {
  const result = await run('codesign', ['--verify', '--strict', join(import.meta.dirname, 'jarn-ax')])
  expect(result).toEqual({ code: 0, stdout: '', stderr: '' })
})

// Raw output ends with a line break and JSON does not. "Links.1.Name" counts from 0 and so finds
// "second". The last row fails because "-convert" needs a target after "-o".
test.each([
  [['-extract', 'Version', 'raw', '-o', '-'], 0, '1.4.0\n'],
  [['-extract', 'Links.1.Name', 'raw'], 0, 'second\n'],
  [['-extract', 'Links', 'json', '-o', '-'], 0, '[{"Name":"first"},{"Name":"second"}]'],
  [['-convert', 'json', '-o', '-'], 0, '{"Version":"1.4.0","Links":[{"Name":"first"},{"Name":"second"}]}'],
  [['-extract', 'Nothing', 'raw'], 1, ''],
  [['-convert', 'json'], 1, ''],
])('plutil %j', async (args, code, stdout) => {
  const file = join(folder, 'Info.plist')
  writeFileSync(
    file,
    `<plist><dict><key>Version</key><string>1.4.0</string><key>Links</key><array>
      <dict><key>Name</key><string>first</string></dict><dict><key>Name</key><string>second</string></dict>
    </array></dict></plist>`,
  )
  // The file comes last, after the options of the row.
  expect(await run('plutil', [...args, file])).toMatchObject({ code, stdout })
})

test('sw_vers prints the Mac’s version', async () => {
  expect((await run('sw_vers', ['-productVersion'])).stdout).toBe('15.5\n')
  // Without an option the tool prints a labelled line for each fact.
  expect((await run('sw_vers', [])).stdout).toContain('ProductVersion:\t\t15.5\n')
})

test('an unknown tool is refused', async () => {
  // Code 127 tells a missing tool from one that ran and failed.
  expect(await run('constructor', [])).toMatchObject({ code: 127 })
})
