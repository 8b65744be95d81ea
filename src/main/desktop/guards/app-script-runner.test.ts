/*
 * Runs the script runner against a fake policy, a fake judge and a real child process that stands
 * in for the script program. A request passes the text policy first, then the user's consent or
 * the judge, and only then is a script started; commands are judged but not run. The fixture's
 * clock moves only by hand, which lets the tests reach the end of an approval without waiting.
 * Approvals are tied to the hash that a held request returns, so the tests must be held first and
 * consent afterwards.
 */
import { spawn } from 'node:child_process'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { type AppScriptDeps, createAppScriptRunner, type ScriptRequest } from './app-script-runner.ts'
import { SCRIPT_EFFECTS } from './script-effects.ts'
import { decideScript, scriptProbabilities } from './script-judge.ts'

/**
 * Shares what is left of the probability equally among the other effects, so that the answer names
 * each effect and the sum stays 1.
 */
const chances = (likely: string, chance = 1) => {
  const rest = (1 - chance) / (SCRIPT_EFFECTS.length - 1)
  return Object.fromEntries(SCRIPT_EFFECTS.map((effect) => [effect, effect === likely ? chance : rest]))
}
const judged = (likely: string) => {
  const answers = { script_effect: { band: 'act', probabilities: chances(likely) } }
  return { status: 'ok', mode: 'live', ms: 1, answers }
}

/** A fake script runner: it echoes its input, and hangs on "wait". */
const PROGRAM = `process.stdin.on('data', (source) => {
  if (String(source) === 'wait') return setInterval(() => {}, 1000)
  if (String(source) === 'fail') { console.error('execution error:\\n no'); process.exit(1) }
  process.stdout.write(process.argv[1] + ' ' + source)
  process.exit(0)
})`

function fixture(deps: Partial<AppScriptDeps> = {}) {
  let time = 0
  const runVerdict = vi.fn(async (): Promise<unknown> => judged('read'))
  const runner = createAppScriptRunner({
    os: {
      homeFolder: '/Users/mara',
      // Starts Node in place of the script program. The second argument, the language, becomes the
      // `process.argv[1]` that the program prints, while the source arrives on its standard input.
      spawn: (_, args, options = {}) => spawn(process.execPath, ['-e', PROGRAM, args[1]!], options),
    },
    axControlAllowed: () => true,
    runVerdict,
    // Accepts any length, so that in these tests only the runner's own limit of 20,000 characters
    // can call a script too long.
    buildScriptState: () => {},
    classifyText: (text) =>
      text.includes('wipe') ? { verdict: 'refuse', reason: 'would wipe' } : { verdict: 'allow' },
    // The pattern `/s*` doesn't contain `/secret`, so the text search misses it. Only the
    // `blocked` flag of the shell policy makes this refusal final.
    classifyShell: (line) => {
      if (line.includes('/s*'))
        return { verdict: 'refuse', reason: 'reads a folder you blocked', blocked: true }
      return line.startsWith('ls') ? { verdict: 'allow' } : { verdict: 'ask', reason: 'changes files' }
    },
    blockedFolderInText: (text) => (text.includes('/secret') ? '/secret' : ''),
    onScriptRun: () => {},
    now: () => time,
    ...deps,
  })
  const pass = (ms: number) => {
    time += ms
  }
  // biome-ignore lint/nursery/noMisusedPromises: an object, which Biome mistakes for the result of its async method
  return { ...runner, runVerdict, pass }
}

beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

test.each<[string, boolean, object]>([
  [' ', true, { kind: 'refuse', reason: 'there is no command' }],
  ['ls', true, { kind: 'run', effect: 'modify_own' }],
  ['ls', false, { kind: 'run', effect: 'read' }],
  ['rm a', true, { kind: 'confirm', reason: 'it changes files' }],
  ['wipe', false, { kind: 'refuse', reason: 'would wipe' }],
  ['wipe', true, { kind: 'confirm', reason: 'it would wipe' }],
  ['ls /secret', true, { kind: 'refuse', reason: 'it names /secret, a folder you blocked' }],
  ['ls /s*', true, { kind: 'refuse', reason: 'it reads a folder you blocked' }],
  ['x'.repeat(20_000), true, { kind: 'refuse', reason: 'it is too long to be checked' }],
])('judges a command: %s, asked for: %s', async (command, explicit, expected) => {
  // An explicit ask skips the judge, hence `modify_own` instead of the judge's `read`. It also
  // turns the refusal of "wipe" into a question, but never that of a blocked folder. The 20,000
  // characters are at the limit themselves; the Terminal script wrapped around them takes them
  // over it.
  expect(await fixture().judgeCommand(command, 'Tidy up', undefined, explicit)).toMatchObject(expected)
})

test('lets a yes allow one run of a command, for a limited time', async () => {
  const { judgeCommand, consent, runVerdict, pass, newRun } = fixture()
  runVerdict.mockResolvedValue(judged('delete'))
  const judge = () => judgeCommand('ls -d', 'Tidy up')
  const held = await judge()
  if (held.kind !== 'confirm') throw new Error('not held')
  expect(held.reason).toBe('it deletes something')

  // A hash counts only as the full 32 lower-case hex digits, and a rejected one must leave the
  // command held.
  expect([consent(held.hash.toUpperCase()), consent(held.hash.slice(1)), consent(7)]).toEqual([
    false,
    false,
    false,
  ])
  expect(await judge()).toEqual(held)
  expect(consent(held.hash)).toBe(true)
  expect(await judge()).toEqual({ kind: 'run', effect: 'delete' })
  // The run before this used up the yes, so the same command is held again.
  expect(await judge()).toEqual(held)

  consent(held.hash)
  // An hour is far beyond the two minutes for which a yes is valid.
  pass(3_600_000)
  expect(await judge()).toEqual(held)
  consent(held.hash)
  // The clock stands still here, so it is the new run that drops the yes, not its age.
  newRun()
  expect(await judge()).toEqual(held)
})

const script = (source: string): ScriptRequest => ({ language: 'AppleScript', source, ask: 'Tidy up' })
const inFinder = (what: string) => script(`tell application "Finder" to ${what}`)

test('runs a script once it is judged harmless, and returns its output', async () => {
  const { run } = fixture()
  const request = { ...script('Application("Finder")'), language: 'JavaScript' as const }
  expect(await run(request)).toEqual({
    ok: true,
    app: 'Finder',
    effect: 'read',
    output: 'JavaScript Application("Finder")',
  })
  // The line break in the error output becomes a single space, since a failure is reported on one
  // line.
  expect(await run(script('fail'))).toMatchObject({ ok: false, error: 'script-failed: execution error: no' })
  expect(await run(script('open "/secret/a"'))).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^script-refused: it names/),
  })
})

test('runs no script while the user allows no control of applications', async () => {
  const { run, runVerdict } = fixture({ axControlAllowed: () => false })
  // The application is read from the script before the permission is checked, so the result can
  // still name it.
  expect(await run(inFinder('activate'))).toEqual({ ok: false, error: 'input-unavailable', app: 'Finder' })
  expect(runVerdict).not.toHaveBeenCalled()
})

test('keeps a blocked folder blocked after a yes', async () => {
  let blocked = ''
  const { judgeCommand, consent } = fixture({ blockedFolderInText: () => blocked })
  const held = await judgeCommand('rm /taxes/a', 'Tidy up', undefined, true)
  expect(held.kind === 'confirm' && consent(held.hash)).toBe(true)
  // The yes is still unspent here. It doesn't help, because blocked folders are looked up before
  // any consent.
  blocked = '/taxes'
  expect(await judgeCommand('rm /taxes/a', 'Tidy up', undefined, true)).toMatchObject({ kind: 'refuse' })
})

test('lets a yes cover a rewritten script, but not one that does more', async () => {
  const { run, consent, runVerdict } = fixture()
  runVerdict.mockResolvedValue(judged('delete'))
  const held = await run(inFinder('delete item 1 of folder "b"'))
  expect(held).toMatchObject({ ok: false, error: 'confirm-required: it deletes something', app: 'Finder' })
  if (held.ok) return
  consent(held.consentHash)
  expect(await run(inFinder('delete item 1 of folder "b"'))).toMatchObject({ ok: true, effect: 'delete' })
  // The parentheses give the script another hash, and the yes for the first one is spent. It runs
  // by the grant that the same yes left for 15 minutes, which covers the same effect on the same
  // objects. "every item" reaches further, so it needs a yes of its own.
  expect(await run(inFinder('delete (item 1 of folder "b")'))).toMatchObject({ ok: true })
  expect(await run(inFinder('delete every item of folder "b"'))).toMatchObject({
    ok: false,
    consentHash: expect.any(String),
  })
})

test('ends judgements and scripts on a stop', async () => {
  const { run, judgeCommand, cancel, runVerdict } = fixture()
  const script1 = run(script('wait'))
  await soon.passes(() => expect(runVerdict).toHaveBeenCalled())
  // This judgement never settles, so only the stop can end the command.
  runVerdict.mockReturnValue(new Promise(() => {}))
  const command = judgeCommand('ls', 'Tidy up')
  await soon.passes(() => expect(runVerdict).toHaveBeenCalledTimes(2))
  expect(cancel()).toBe(2)
  expect(await script1).toEqual({ ok: false, error: 'aborted', app: '' })
  expect(await command).toEqual({ kind: 'refuse', reason: 'the run was stopped' })
  // A signal that has already ended returns before the script is looked at, so the result names no
  // application.
  expect(await run(script('x'), AbortSignal.abort())).toEqual({ ok: false, error: 'aborted' })
  expect(cancel()).toBe(0)
})

test.each<[string, unknown, string]>([
  ['a judge that fails', { status: 'timeout', mode: 'live' }, 'its safety could not be checked right now'],
  ['no judge', { status: 'not_configured' }, 'it may do more than you asked for'],
  [
    'an answer that doesn’t count yet',
    { ...judged('read'), mode: 'shadow' },
    'it may do more than you asked for',
  ],
])('nothing runs unjudged: %s', async (_, envelope, reason) => {
  const { judgeCommand, runVerdict } = fixture()
  runVerdict.mockResolvedValue(envelope)
  // Only the failed judge leads to a refusal. Without a judge, or with one in shadow mode, the
  // command is held for the user's yes, although the shell policy allows `ls`.
  expect(await judgeCommand('ls', 'Tidy up')).toMatchObject({ reason })
  runVerdict.mockRejectedValue(new Error('no network'))
  expect(await judgeCommand('ls', 'Tidy up')).toMatchObject({ kind: 'refuse' })
})

// A chance of 0.3 is enough to ask about sending, whereas "other" at 0.5 leaves the decision
// unsure.
test.each([
  ['open', 0.9, { kind: 'run', why: 'open' }],
  ['send', 0.3, { kind: 'ask', why: 'send' }],
  ['other', 0.5, { kind: 'ask', why: 'unsure' }],
])('decides by probability: %s at %d', (effect, chance, expected) => {
  const probabilities = scriptProbabilities({ script_effect: { probabilities: chances(effect, chance) } })
  expect(decideScript(probabilities, true, false)).toEqual(expected)
  // An answer that leaves out some effects is discarded as a whole, even if it is certain of one.
  expect(scriptProbabilities({ script_effect: { probabilities: { [effect]: 1 } } })).toBeUndefined()
})
