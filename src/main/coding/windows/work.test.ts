import { readFileSync, writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { createWindowsWork } from './work.ts'

const HELPER = 'jarn-ax-win.exe'

test('starts an agent once in a project, also when its banner has scrolled away, and again after its end', async () => {
  const cwd = process.cwd()
  process.chdir(tempFolder())
  vi.stubEnv('APPDATA', 'C:\\Roaming')
  // To Linux, this is the name of one file.
  writeFileSync('C:\\Roaming\\npm\\claude.exe', '')
  let done = ''
  const work = createWindowsWork({
    os: {
      homeFolder: 'C:\\Users\\ada',
      spawn: vi.fn(),
      async run(program, args) {
        if (program === HELPER) {
          const reply = args[1] === 'read' ? { text: '✻ Baking… (3s · esc to interrupt)' } : {}
          return { code: 0, stdout: JSON.stringify({ ok: true, ...reply }), stderr: '' }
        }
        if (program !== 'cmd.exe') return { code: 1, stdout: '', stderr: '' }
        const start = Buffer.from(args.at(-1)!, 'base64').toString('utf16le')
        const script = readFileSync(/'([^']+\.script)'/.exec(start)![1]!, 'utf8')
        writeFileSync(/WriteAllText\('([^']+\.pid)'/.exec(script)![1]!, String(process.pid))
        done = /'([^']+\.done)'/.exec(script)![1]!
        return { code: 0, stdout: '', stderr: '' }
      },
    },
    helperPath: () => HELPER,
  })
  const start = () => work.startAgent({ agent: 'claude-code', dir: 'C:\\shop' })
  try {
    const first = await start()
    expect(first).toMatchObject({ ok: true })
    expect(await start()).toMatchObject({ ok: false, error: 'session-running', raised: true })
    expect(await work.hasKeyboard(first.ok ? first.tty : '', 'claude-code')).toBe(true)
    writeFileSync(done, '0')
    expect(await start()).toMatchObject({ ok: true })
  } finally {
    process.chdir(cwd)
    vi.unstubAllEnvs()
  }
})
