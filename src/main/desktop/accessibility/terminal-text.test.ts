import { expect, test, vi } from 'vitest'
import { HelperRunError } from '../helper/run-result.ts'
import { createTerminalTextReader } from './terminal-text.ts'

const APPS = { Terminal: 1, iTerm2: 2, Warp: 3, Notes: 4 }

function setUp(...running: (keyof typeof APPS)[]) {
  const readHelper = vi.fn(async ([, pid]: readonly string[]) =>
    JSON.stringify({ ok: true, text: `shell ${pid}`, title: 'x'.repeat(400), source: 'accessibility' }),
  )
  const reportError = vi.fn()
  const getTerminalText = createTerminalTextReader({
    os: { name: 'darwin' },
    readHelper,
    axControlAllowed: () => true,
    runningAppsDetailed: async () => running.map((name) => ({ name, pid: APPS[name] })),
    reportError,
  })
  return { readHelper, reportError, getTerminalText }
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

test('gives the end of a long text, or the reason why there is none', async () => {
  const { readHelper, reportError, getTerminalText } = setUp('Warp')
  readHelper.mockResolvedValueOnce(JSON.stringify({ text: `${'a'.repeat(9000)}${'b'.repeat(11_999)}c` }))
  expect((await getTerminalText()).text).toBe(`${'b'.repeat(11_999)}c`)
  expect((await getTerminalText()).title).toHaveLength(300)
  readHelper.mockResolvedValueOnce('{"ok":false,"error":"no-window"}')
  expect(await getTerminalText()).toEqual({
    text: '',
    title: '',
    source: '',
    truncated: false,
    app: 'Warp',
    error: 'no-window',
  })
  readHelper.mockRejectedValueOnce(new HelperRunError('helper-missing', { code: 'ENOENT' }))
  expect(await getTerminalText()).toMatchObject({ error: 'helper-unavailable' })
  expect(reportError).not.toHaveBeenCalled()
  readHelper.mockRejectedValueOnce(new HelperRunError('crashed', { code: 9 }))
  expect(await getTerminalText()).toMatchObject({ error: 'read-failed' })
  expect(reportError.mock.lastCall![1]).toMatchObject({ where: 'a11y.terminaltext', data: { code: '9' } })
})
