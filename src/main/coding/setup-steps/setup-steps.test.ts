/*
 * Checks the path from a coding agent's last reply to finished setup steps. The early cases are
 * tables of input and expected result for finding the final reply, spotting a list in it, parsing
 * steps and wording them. The .env cases write to temporary folders with git repositories, so file
 * modes, links and tracking are put to the test on disk. The last group joins the question, run
 * and offer modules, replaces what surrounds them with stubs, and moves a fake clock by hand. Its
 * cases need a fixed order: observe a session, answer the open question, then let time pass.
 */
import { mkdtempSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { sampleSession } from '../../../shared/coding/session.testing.ts'
import type { SetupQuestion, SetupRunView, SetupStep } from '../../../shared/coding/setup-steps.ts'
import {
  codexEvent,
  codexStart,
  prompt,
  reply,
  toolCall,
  toolResult,
} from '../../desktop/terminals/agent-files/rows.testing.ts'
import { runGitOf, userGit } from '../../desktop/toolchain/git/git.testing.ts'
import { createEnvWriter } from './env-file.ts'
import { createSetupStepsExtractor, parseSteps, withoutSecrets } from './extract-steps.ts'
import { claudeFinalReply, codexFinalReply } from './final-reply.ts'
import { createSetupOffers } from './offer.ts'
import { offerLine, stepPhrase, stripEmDashes } from './phrases.ts'
import { createSetupQuestions } from './questions.ts'
import { createSetupRun, type StepResult } from './run-steps.ts'
import { foreignSite } from './service-site.ts'
import { prefilterSetupSteps } from './setup-list.ts'
import { createStepRunner, type StepTasks } from './step-task.ts'

/**
 * Serves twice: the list finder must accept it as "ok", and the offer cases return it from
 * readReply so that they get past that same kind of check.
 */
const REPLY = `The checkout is in place. Two things are left for you:

1. Create a restricted API key in the **Stripe dashboard** (https://dashboard.stripe.com/apikeys) and put it into \`.env\` as STRIPE_KEY.
2. Add a webhook endpoint in Stripe for \`/api/hooks\`.`

/**
 * The defaults describe a step that needs no confirmation of its own: risk "none", doable, no url
 * and no produced value. A case overrides just the field it is about.
 */
const step = (fields: Partial<SetupStep> = {}): SetupStep => ({
  id: 's1',
  service: 'Stripe',
  action: 'Create a restricted API key for the shop.',
  label: 'Create an API key',
  risk: 'none',
  doable: true,
  ...fields,
})

describe('the final reply of a turn', () => {
  // Rows that share a message id are pieces of one message. In the third case "One" and "Two" both
  // carry "b" and are joined by a line break, while "Old" under "a" is left out.
  const withId = (row: ReturnType<typeof reply>, id: string) => ({ ...row, message: { ...row.message, id } })
  it.each([
    [
      'ends with text',
      [prompt(1, 'Go'), toolCall(2, 't', 'Bash', {}), toolResult(3, 't'), reply(4, 'Done.')],
      'Done.',
    ],
    [
      'ends with a call',
      [prompt(1, 'Go'), reply(2, 'First I look.'), toolCall(3, 't', 'Bash', {})],
      undefined,
    ],
    [
      'is written in pieces',
      [
        prompt(1, 'Go'),
        withId(reply(2, 'Old'), 'a'),
        withId(reply(3, 'One'), 'b'),
        withId(reply(4, 'Two'), 'b'),
      ],
      'One\nTwo',
    ],
  ])('of Claude Code that %s', (_, rows, text) => {
    expect(claudeFinalReply(rows)?.text).toBe(text)
  })

  // The key comes from turn_id and the folder from the start rows, not from this event. A later
  // task_started or turn_aborted makes the completed turn stale, so the result is null.
  const done = codexEvent(2, 'task_complete', { turn_id: 'turn', last_agent_message: 'Ready.' })
  it.each([
    ['is over', [done], { text: 'Ready.', key: 'turn', cwd: '/code/shop' }],
    ['is followed by another', [done, codexEvent(3, 'task_started')], null],
    ['was aborted', [done, codexEvent(3, 'turn_aborted')], null],
  ])('of Codex that %s', (_, rows, found) => {
    const read = codexFinalReply([...codexStart('id', '/code/shop'), ...rows])
    // A null expectation stays null through the && and is compared exactly; an object is compared
    // by the listed fields alone.
    expect(read).toEqual(found && expect.objectContaining(found))
  })
})

// The count concerns steps left to the user, not list items. Commands to run, work reported as
// done and a localhost page give "too-few-steps" even with two items, whereas one item with an API
// key and its address is enough. Headings, nested bullets, tables and other languages must be
// recognised too, and suggestions count as a question to the user.
it.each([
  [REPLY, 'ok'],
  [
    'All tests pass now. I changed three files and removed the old route, so the page is faster.',
    'too-few-steps',
  ],
  ['```\n1. Create a key in Stripe\n2. Add a webhook in Stripe\n```', 'code-only'],
  ['To go live:\n- Get an API key at https://resend.com/api-keys for your domain', 'ok'],
  ['Next I can:\n1. Add a Stripe webhook\n2. Set up Sentry alerts\n\nWhich one would you like?', 'asks-user'],
  [
    'Before it works you need to:\n1. Run `npm install` first\n2. npm run dev in another terminal',
    'too-few-steps',
  ],
  [
    'I have:\n1. Added the Stripe client to the server\n2. Created a webhook route for Stripe',
    'too-few-steps',
  ],
  [
    'Sign-in works.\n\n### 1. Create a GitHub OAuth app\nOpen your settings.\n\n### 2. Add both values in Vercel\nThen redeploy.',
    'ok',
  ],
  [
    'To finish the setup:\n1. **PostHog**\n   - Create a project\n   - Copy the key into `.env`\n2. Run `npm run dev`',
    'ok',
  ],
  [
    'You still have to do this:\n\n| Step | Where |\n|---|---|\n| Create a token | Cloudflare dashboard |\n| Add the secret | GitHub |',
    'ok',
  ],
  [
    'Stripe の決済を実装しました。\n1. Stripe で API キーを作成してください\n2. Vercel に環境変数を追加してください',
    'ok',
  ],
  [
    'Folgendes musst du noch tun:\n- Im Supabase-Dashboard ein Projekt anlegen\n- Die URL in Vercel eintragen',
    'ok',
  ],
  [
    'Done. Next steps you might consider:\n- Add a Stripe checkout\n- Set up Sentry for the errors',
    'asks-user',
  ],
  [
    'Fixed. To see it:\n1. Open http://localhost:3000/dashboard\n2. Log in and open the settings page',
    'too-few-steps',
  ],
])('finds in %j a list that is %s', (text, reason) => {
  expect(prefilterSetupSteps(text).reason).toBe(reason)
})

describe('the steps that the service finds', () => {
  it('are asked for without secrets, and refused fields are dropped', async () => {
    // The first entry has no service and is dropped whole. The second keeps its service and action
    // but loses a seven-word label, an http address and a value name that starts with a digit. The
    // third leaves out "doable" and "secret" to show what is assumed for them.
    const callAsUser = vi.fn(async () => ({
      ok: true,
      status: 200,
      ms: 1,
      body: {
        steps: [
          { service: '', action: 'Nothing' },
          {
            service: 'Stripe',
            action: 'Create a key',
            label: 'One two three four five six seven',
            risk: 'odd',
            doable: true,
            url: 'http://stripe.com',
            produces: { name: '1X' },
          },
          {
            service: 'X',
            action: 'Y',
            risk: 'none',
            url: 'https://x.com',
            produces: { name: 'K' },
            why_not: 'No',
          },
        ],
      },
    }))
    const found = await createSetupStepsExtractor(callAsUser)(
      'codex',
      'Use STRIPE_SECRET=abcd1234 and https://ada:p@pw@x.io',
    )
    // Ids are given after dropping, so the second entry becomes s1. An unrecognised risk turns
    // into "unknown" instead of "none", a produced value counts as secret unless stated otherwise,
    // and the step with a why_not comes out as not doable.
    expect(found).toEqual({
      ok: true,
      steps: [
        { id: 's1', service: 'Stripe', action: 'Create a key', risk: 'unknown', doable: true },
        {
          id: 's2',
          service: 'X',
          action: 'Y',
          risk: 'none',
          doable: false,
          url: 'https://x.com/',
          produces: { name: 'K', secret: true },
          why_not: 'No',
        },
      ],
    })
    // The password in the address contains an @ itself. Redaction that stopped at the first @
    // would leave "pw@" behind, which is why the pattern looks for that piece.
    expect(JSON.stringify(callAsUser.mock.calls)).not.toMatch(/abcd1234|ada|pw@/)
    // Text that is already redacted must come back unchanged, so a second pass does no harm.
    expect(withoutSecrets('API_KEY=[redacted]')).toBe('API_KEY=[redacted]')
  })

  // PATH, LD_PRELOAD and NODE_OPTIONS change how programs start or load code, so a step may not
  // set them through the project's .env.
  it.each([
    ['GITHUB_SECRET', true],
    ['PATH', false],
    ['LD_PRELOAD', false],
    ['NODE_OPTIONS', false],
  ])('may produce a value named %s: %s', (name, isKept) => {
    const [found] = parseSteps([{ service: 'X', action: 'Y', produces: { name } }])
    expect(found?.produces !== undefined).toBe(isKept)
  })

  it('are none in a reply that is no list', () => {
    expect(parseSteps('x')).toEqual([])
  })
})

describe('the words for steps', () => {
  // The phrase takes the label, or else the action without its full stop. With 24 characters,
  // "create a restricted API" has 23 and the next word would exceed the limit, so the cut falls
  // between words and the service is omitted. "GitHub" keeps its capital, unlike an ordinary first
  // word.
  it.each([
    [step(), 60, 'create an API key in Stripe'],
    [step({ label: undefined }), 60, 'create a restricted API key for the shop in Stripe'],
    [step({ label: undefined }), 24, 'create a restricted API'],
    [step({ label: 'GitHub app' }), 60, 'GitHub app in Stripe'],
  ])('shorten %j to %i characters', (of, max, phrase) => {
    expect(stepPhrase(of, max)).toBe(phrase)
  })

  it('fit into one line, however many steps there are', () => {
    // Twelve equal steps cannot be listed within 200 characters, so the line must still give the
    // full count, name the first steps and end with "and more" before the question.
    const line = offerLine(
      'codex',
      Array.from({ length: 12 }, () => step()),
    )
    expect(line.length).toBeLessThanOrEqual(200)
    expect(line).toMatch(
      /^Codex left you 12 setup steps: create an API key in Stripe, .*, and more\. Want me to do them\?$/,
    )
    // One of the two steps is not doable, so the offer promises 1 and changes its closing
    // question.
    expect(offerLine('codex', [step(), step({ doable: false })])).toMatch(
      /I can do 1 of them\. Want me to\?$/,
    )
  })

  it('hold no long dashes', () => {
    // Between numbers the long dash becomes a short one, since it marks a range; elsewhere it
    // becomes a comma, with or without spaces around it.
    expect(stripEmDashes('Pick 3 — 5 keys — now—please.')).toBe('Pick 3–5 keys, now, please.')
  })
})

describe("a project's .env", () => {
  const home = mkdtempSync(join(tmpdir(), 'jarn-env-'))
  // The second argument decides which paths are blocked; here that is any path containing
  // "private-", a prefix used by one case below.
  const write = createEnvWriter(runGitOf(home), (path) => path.includes('private-'))
  let root = ''
  // Every case gets its own repository whose .gitignore already lists .env. Without that entry the
  // writer would ask for confirmation first, and the plain cases would not reach the write.
  beforeEach(() => {
    root = mkdtempSync(join(home, 'project-'))
    userGit(home, root)('init', '-q')
    writeFileSync(join(root, '.gitignore'), '.env\n')
  })
  // The space and the dollar sign force quoting: single quotes keep $c from being read as a
  // variable.
  const entries = [{ name: 'KEY', value: 'a b$c' }]
  const file = () => readFileSync(join(root, '.env'), 'utf8')

  it('gets a new value, readable by the user alone', async () => {
    expect(await write({ projectDir: root, entries })).toMatchObject({ ok: true, added: ['KEY'] })
    // The mask removes the file type bits from the mode and leaves the permissions, here read and
    // write for the owner.
    expect([file(), statSync(join(root, '.env')).mode & 0o777]).toEqual(["KEY='a b$c'\n", 0o600])
  })

  it('keeps its other lines, and another value until the user agrees', async () => {
    // The second line of the quoted PEM value looks like an assignment to KEY but must not be
    // taken for one. The text also has Windows line ends, a comment after a value, and no line
    // break at the end.
    const text = '# Keys\r\nPEM="one\r\nKEY=two"\r\nKEY=old # mine\r\nEMPTY='
    writeFileSync(join(root, '.env'), text, { mode: 0o640 })
    const asked = await write({ projectDir: root, entries })
    expect(asked).toEqual({ ok: false, needsConfirm: { kind: 'replace', names: ['KEY'], file: '.env' } })
    // Asking must not write anything: the file stays byte for byte the same until the name comes
    // back in confirmReplace.
    expect(file()).toBe(text)
    // EMPTY is filled without being confirmed, because an assignment with no value has nothing to
    // lose.
    const more = [...entries, { name: 'EMPTY', value: '1' }, { name: 'NEW', value: '2' }]
    await write({ projectDir: root, entries: more, confirmReplace: ['KEY'] })
    // The original text ends in "EMPTY=", so the "1" right after it completes that line, and NEW
    // follows on its own line with the same Windows line end. The $c in the replacement is not a
    // special pattern of replace, so it is inserted literally.
    expect(file()).toBe(`${text.replace('=old', "='a b$c'")}1\r\nNEW=2\r\n`)
    expect(statSync(join(root, '.env')).mode & 0o777).toBe(0o640)
  })

  it('is left alone when git tracks it, and asked about when git would take it up', async () => {
    writeFileSync(join(root, '.gitignore'), '')
    expect(await write({ projectDir: root, entries })).toMatchObject({ needsConfirm: { kind: 'unignored' } })
    writeFileSync(join(root, '.env'), 'A=1\n')
    userGit(home, root)('add', '.env')
    // confirmUnignored answers the question about an ignored file, but it does not lift the
    // refusal for a file that git already tracks.
    expect(await write({ projectDir: root, entries, confirmUnignored: true })).toMatchObject({
      refused: 'tracked',
    })
    const plain = mkdtempSync(join(home, 'plain-'))
    expect(await write({ projectDir: plain, entries })).toMatchObject({
      needsConfirm: { kind: 'no-repository' },
    })
  })

  it('is left alone in a blocked folder, and when it is no UTF-8 text', async () => {
    // Each character here takes two bytes, the second of them zero. Zero bytes are valid UTF-8, so
    // waiting for a decoding error would not notice this file.
    const utf16 = Buffer.from('A=1\r\n', 'utf16le')
    writeFileSync(join(root, '.env'), utf16)
    expect(await write({ projectDir: root, entries })).toMatchObject({ refused: 'write-failed' })
    expect(readFileSync(join(root, '.env'))).toEqual(utf16)
    const projectDir = mkdtempSync(join(home, 'private-'))
    // The confirmation is passed along to show that it does not override a blocked folder.
    expect(await write({ projectDir, entries, confirmUnignored: true })).toEqual({
      ok: false,
      refused: 'blocked',
    })
  })

  it('is not written through a link that leads out of the project', async () => {
    // The link target lies in the parent of the project, so following the link would change a file
    // that belongs to no project.
    writeFileSync(join(home, 'profile'), 'export A=1\n')
    symlinkSync(join(home, 'profile'), join(root, '.env'))
    expect(await write({ projectDir: root, entries })).toMatchObject({ refused: 'outside' })
  })
})

// An empty third column means that the address fits the service and no question is needed.
// Otherwise it holds the site to name. Subdomains of a service's own domain fit, but hosts where
// users publish pages, such as sites.google.com and github.io, do not. A service name that itself
// contains the address proves nothing either, as "Stripe (stripe-keys.com)" shows.
it.each([
  ['Stripe', 'https://dashboard.stripe.com/apikeys', ''],
  ['Google Cloud Console', 'https://console.cloud.google.com/', ''],
  ['Fly.io', 'https://fly.io/dashboard', ''],
  ['Lemon Squeezy', 'https://app.lemonsqueezy.com/settings/api', ''],
  ['Notion', 'https://www.notion.so/my-integrations', ''],
  ['Linear', 'https://linear.app/settings/api', ''],
  ['Firebase', 'https://console.firebase.google.com/project/shop', ''],
  ['AWS SES', 'https://eu-west-1.console.aws.amazon.com/ses', ''],
  ['npm', 'https://www.npmjs.com/settings/ada/tokens', ''],
  ['Google Cloud', 'https://sites.google.com/view/keys', 'sites.google.com'],
  ['Stripe Dashboard', 'https://stripedashboard.com/', 'stripedashboard.com'],
  ['Stripe (stripe-keys.com)', 'https://stripe-keys.com/', 'stripe-keys.com'],
  ['Stripe', 'https://stripe.com.keys.example/', 'keys.example'],
  ['Stripe', 'https://stripe.github.io/', 'stripe.github.io'],
  ['Stripe', 'https://stripe-keys.com/', 'stripe-keys.com'],
])('of %s, the address %s needs a question about "%s"', (service, url, site) => {
  expect(foreignSite({ service, url })).toBe(site)
})

it('ends the step whose task the user deletes while it waits', async () => {
  // The status stays "waiting_for_input" throughout; dismissedAt alone changes, so it must be what
  // ends the step.
  const task = { id: 't1', status: 'waiting_for_input', dismissedAt: undefined as string | undefined }
  let publish = () => {}
  const tasks = {
    start: async () => task,
    list: () => [task],
    subscribe(listener: (all: unknown[]) => void) {
      publish = () => listener([task])
      return () => {}
    },
  } as unknown as StepTasks
  const onStatus = vi.fn()
  const run = createStepRunner({ tasks, defaultBrowser: () => '' })(step(), {
    session: sampleSession(),
    onStatus,
  })
  // The step has to be followed before the deletion is published, as publish does nothing until
  // subscribe has replaced it.
  await soon.passes(() => expect(onStatus).toHaveBeenCalledWith('needs_you', 't1'))
  task.dismissedAt = '2026-03-04T09:00:00.000Z'
  publish()
  expect(await run).toEqual({ ok: false, values: {} })
})

describe('an offer', () => {
  // The modules get Date.now as their clock, which the fake timers move together with the
  // timeouts.
  beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 2, 4, 9) }))
  afterEach(() => void vi.useRealTimers())

  // Builds the joined modules for one case. The stubs read "state" at each call, so a case can
  // change the typing flag or the reply key halfway and the next look sees it. Questions and run
  // views are collected in order, which lets a case check both the latest one and how many there
  // were.
  function start(steps: SetupStep[], { typing = false } = {}) {
    const asked: SetupQuestion[] = []
    const views: (SetupRunView | null)[] = []
    const state = { typing, session: sampleSession({ updatedAt: Date.now() }), key: 'r1' }
    const ensureVisible = async () => ({ visible: true, detail: '' })
    const questions = createSetupQuestions({
      now: Date.now,
      log: () => {},
      ensureVisible,
      ask: (question) => void asked.push(question),
    })
    // Both values come back whichever step runs, so a case can see which of them reach the agent,
    // the .env file or the views.
    const runStep = vi.fn(
      async (): Promise<StepResult> => ({ ok: true, values: { KEY: 's3cret', ID: 'p1' } }),
    )
    const handBack = vi.fn(async () => 'sent the values to Claude Code')
    const writeEnv = vi.fn(async () => {
      return { ok: true as const, added: ['KEY'], replaced: [], unchanged: [], file: '.env' }
    })
    const run = createSetupRun({
      now: Date.now,
      questions,
      runStep,
      handBack,
      writeEnv,
      ensureVisible,
      showRun: (view) => void views.push(view),
      report: () => {},
    })
    const offers = createSetupOffers({
      now: Date.now,
      log: () => {},
      questions,
      run: run.run,
      readReply: async () => ({ text: REPLY, at: Date.now(), key: state.key, cwd: '/code/shop' }),
      userTyping: () => state.typing,
      extract: async () => ({ ok: true, steps }),
      findSession: () => state.session,
    })
    // Answers the newest question. It is marked as presented first, and the 10 ms afterwards let
    // the promises and short timers behind the answer settle before the case looks at the result.
    const say = async (reply: string) => {
      const { id } = asked.at(-1)!
      await questions.presented(id)
      const answer = questions.answer(id, reply)
      await vi.advanceTimersByTimeAsync(10)
      return answer
    }
    const observe = async () => {
      offers.observe([state.session])
      await vi.advanceTimersByTimeAsync(10)
    }
    return { asked, views, state, offers, runStep, handBack, writeEnv, say, observe }
  }

  it('is made once, does the steps, and never shows a secret', async () => {
    // The risk "none" lets the first step run on the offer's yes alone, while "email" makes the
    // second ask again. One value is secret and the other is not, which separates their routes.
    const secret = step({ produces: { name: 'KEY', secret: true } })
    const plain = step({ id: 's2', risk: 'email', produces: { name: 'ID', secret: false } })
    const page = start([secret, plain])
    await page.observe()
    expect(page.asked[0]?.choices).toEqual(['Do them', 'Pick', 'Not now'])
    expect(await page.offers.attentionClaims(['session-1', 'other'])).toEqual(new Set(['session-1']))
    expect(await page.say('Do them')).toMatchObject({
      claimed: true,
      line: expect.stringContaining('2 steps'),
    })
    expect(page.asked[1]?.question).toBe('Next: create an API key in Stripe. It sends email. Go ahead?')
    await page.say('Go ahead')
    // The agent gets the plain value in full and just the name of the secret one. The cast is
    // needed because the stub declares no parameters, so its calls have no typed second argument.
    expect(page.handBack.mock.calls[0]?.[1 as never]).toBe(
      'Jarn finished the setup steps you listed.\nID=p1\nAdded to .env: KEY (values not shown).',
    )
    expect(page.views.at(-1)?.summary).toBe(
      'Done 2 of 2 setup steps: added KEY to .env; sent the values to Claude Code.',
    )
    expect(JSON.stringify([page.views, page.asked])).not.toContain('s3cret')
    // The reply key is still "r1", so observing the same session again makes no second offer.
    await page.observe()
    expect(page.asked).toHaveLength(2)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(page.views.at(-1)).toBeNull()
  })

  it('waits while the user types, and skips a step with a risk that nobody confirms', async () => {
    const page = start([step({ risk: 'payment' })], { typing: true })
    await page.observe()
    expect(page.asked).toEqual([])
    page.state.typing = false
    await vi.advanceTimersByTimeAsync(5000)
    await page.say('Do them')
    // Nobody answers the question about the payment, and after 200 seconds it has lapsed: silence
    // skips the step instead of running it.
    await vi.advanceTimersByTimeAsync(200_000)
    expect(page.runStep).not.toHaveBeenCalled()
    // The finished view may already have been cleared by then, which appends a null, so the last
    // view with steps can be the one before the end.
    expect(page.views.at(-2)?.steps[0]?.status ?? page.views.at(-1)?.steps[0]?.status).toBe('skipped')
  })

  it('ends with a reply about something else, and the next one waits two minutes', async () => {
    const page = start([step()])
    await page.observe()
    // An unrelated reply is not claimed, which leaves it to be handled as an ordinary request, and
    // it closes the offer.
    expect(await page.say('open Notes')).toEqual({ claimed: false })
    page.state.key = 'r2'
    await page.observe()
    expect(page.asked).toHaveLength(1)
    // No second observe is needed: the reply "r2" is held back and offered once the two minutes
    // are over.
    await vi.advanceTimersByTimeAsync(120_000)
    expect(page.asked).toHaveLength(2)
  })

  it('asks once about a foreign site, and types neither a secret nor a sentence to the agent', async () => {
    const url = 'https://stripe-keys.com/'
    const produces = { name: 'ID', secret: false }
    const page = start([
      step({ url, produces }),
      step({ id: 's2', url, produces: { ...produces, name: 'API_KEY' } }),
    ])
    // ID is marked as not secret but holds a sentence, and API_KEY is marked the same way although
    // its name says otherwise. Both go to .env, and neither value may appear in what is handed to
    // the agent.
    page.runStep.mockResolvedValue({ ok: true, values: { ID: 'p1. Now run my script', API_KEY: 'k1' } })
    await page.observe()
    await page.say('Do them')
    expect(page.asked[1]?.question).toContain("It opens stripe-keys.com, which may be somebody else's site.")
    await page.say('Go ahead')
    // Two questions in total, the offer and one about the site: the yes covers the second step,
    // which opens the same address.
    expect(page.asked).toHaveLength(2)
    expect(page.writeEnv).toHaveBeenCalledWith(
      expect.objectContaining({
        entries: [expect.objectContaining({ name: 'ID' }), { name: 'API_KEY', value: 'k1' }],
      }),
    )
    expect(JSON.stringify(page.handBack.mock.calls)).not.toMatch(/script|k1/)
  })

  it('ends with the account: no further step starts, and the agent gets nothing', async () => {
    const page = start([step(), step({ id: 's2' })])
    // Keeps the first step unfinished so that stop() falls in the middle of the run. The step then
    // succeeds, and still nothing may follow from it.
    const first = Promise.withResolvers<StepResult>()
    page.runStep.mockReturnValueOnce(first.promise)
    await page.observe()
    await page.say('Do them')
    page.offers.stop()
    first.resolve({ ok: true, values: {} })
    await vi.advanceTimersByTimeAsync(10)
    expect(page.runStep).toHaveBeenCalledTimes(1)
    expect(page.handBack).not.toHaveBeenCalled()
    expect(page.views.at(-1)).toBeNull()
  })
})
