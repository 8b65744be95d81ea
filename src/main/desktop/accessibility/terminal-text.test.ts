import { expect, test, vi } from 'vitest'
import type { AxRpcReply } from '../../../shared/desktop/helper/daemon.ts'
import { HelperRunError } from '../helper/run-result.ts'
import { createTerminalTextReader } from './terminal-text.ts'

const APPS = { Terminal: 1, iTerm2: 2, Warp: 3, Notes: 4 }

const told = (result: Record<string, unknown>): AxRpcReply => ({ ok: true, ms: 1, lane: 0, result })
const failed = (reason: string, data = {}): AxRpcReply => ({
  ok: false,
  ms: 1,
  lane: 0,
  error: { code: 1, reason, message: reason, data },
})

function setUp(...running: (keyof typeof APPS)[]) {
  const deps = {
    axBinaryPath: vi.fn((): string | null => '/jarn-ax'),
    terminalText: vi.fn(async (pid: number) =>
      told({ text: `shell ${pid}`, title: 'x'.repeat(400), source: 'accessibility' }),
    ),
    runHelperOnce: vi.fn(async () => ({ stdout: '{"text":"read once"}', stderr: '' })),
    reportError: vi.fn(),
  }
  const getTerminalText = createTerminalTextReader({
    ...deps,
    os: { name: 'darwin' },
    axControlAllowed: () => true,
    runningAppsDetailed: async () => running.map((name) => ({ name, pid: APPS[name] })),
  })
  return { ...deps, getTerminalText }
}

test.each<[string, (keyof typeof APPS)[], object]>([
  ['', ['Notes', 'Warp'], { text: 'shell 3', app: 'Warp', source: 'accessibility', truncated: false }],
  ['my iTerm2 window', ['Terminal', 'iTerm2'], { text: 'shell 2' }],
  ['the Apple terminal', ['Terminal', 'iTerm2'], { text: 'shell 1' }],
  ['the terminal', ['Terminal', 'iTerm2'], { text: '', error: 'ambiguous-terminal' }],
  ['warp', ['Terminal'], { error: 'named-terminal-not-running' }],
  ['swarp', ['Terminal'], { text: 'shell 1' }],
  ['', ['Notes'], { error: 'no-terminal' }],
])('for "%s" with %o running', async (hint, running, expected) => {
  expect(await setUp(...running).getTerminalText(hint)).toMatchObject(expected)
})

test('returns the end of a long text, or the reason why there is none', async () => {
  const { terminalText, getTerminalText } = setUp('Warp')
  terminalText.mockResolvedValueOnce(told({ text: `${'a'.repeat(9000)}${'b'.repeat(11_999)}c` }))
  expect((await getTerminalText()).text).toBe(`${'b'.repeat(11_999)}c`)
  expect((await getTerminalText()).title).toHaveLength(300)
  terminalText.mockResolvedValueOnce(failed('failed', { error: 'no-window' }))
  expect(await getTerminalText()).toEqual({
    text: '',
    title: '',
    source: '',
    truncated: false,
    app: 'Warp',
    error: 'no-window',
  })
})

test('reports a missing helper, without which no terminal can be detected', async () => {
  const { axBinaryPath, getTerminalText } = setUp()
  axBinaryPath.mockReturnValue(null)
  expect(await getTerminalText()).toMatchObject({ error: 'helper-unavailable' })
})

test('falls back to a one-shot helper when the daemon doesn’t answer, and reports when that fails too', async () => {
  const { terminalText, runHelperOnce, reportError, getTerminalText } = setUp('Warp')
  terminalText.mockResolvedValue(failed('timeout'))
  expect(await getTerminalText()).toMatchObject({ text: 'read once' })
  expect(reportError).not.toHaveBeenCalled()
  runHelperOnce.mockRejectedValueOnce(new HelperRunError('crashed', { code: 9 }))
  expect(await getTerminalText()).toMatchObject({ error: 'read-failed' })
  expect(reportError.mock.lastCall![1]).toMatchObject({ where: 'a11y.terminaltext', data: { code: '9' } })
})
