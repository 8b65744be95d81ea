/*
 * Takes background tasks through a whole application whose home folder, coding agent and `ssh` are
 * set up here, and checks what the user sees and what lands on disk or in Notes. A test starts a
 * task, polls its question or status with `soon`, answers, and restarts the application where
 * something must outlast it. The tests share one application and its task list, so order matters:
 * the first expects exactly one task, and the later ones look theirs up by goal or by `deliver`.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { beforeAll, expect, it } from 'vitest'
import { installCodingAgent } from '../practice/coding-agent/install.ts'
import type { Point } from '../src/platform/screen.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { BackgroundTask } from '../src/shared/tasks/task.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** How long the user must have left the computer alone before Jarn pastes a finished draft. */
const LEFT_ALONE_MS = 30_000
/** Runs the command in the folder that stands for the machine. */
const SSH = `#!/bin/bash
while [ "$1" = -o ]; do shift 2; done
cd "$HOME/machines/\${1#*@}" && shift && exec /bin/sh -c "$*"
`

const jarn = jarnForTests({
  environment: { SHELL: '/bin/bash' },
  prepare() {
    installCodingAgent(jarn.home)
    const write = (path: string, text: string) => {
      mkdirSync(dirname(join(jarn.home, path)), { recursive: true })
      writeFileSync(join(jarn.home, path), text, { mode: 0o755 })
    }
    // For `ssh -o X deploy@build-box cat build.log` the script drops `-o X`, strips the name up to
    // `@`, enters `machines/build-box` and runs `cat build.log` there. It needs the executable
    // mode set by `write`, and the profile puts `bin` first on the path so that it is found before
    // another `ssh`.
    write('bin/ssh', SSH)
    write('.bash_profile', 'export PATH="$HOME/bin:$PATH"')
    write('.ssh/config', 'Host build-box\n  User deploy\n')
    write('machines/build-box/build.log', 'compiling\nerror: the disk is full\n')
    write('Documents/rome.md', '# Rome\nThree days in May')
  },
})

const tasks = () => jarn.run<BackgroundTask[]>('island.html', 'jarnIsland.getBackgroundTasks()')
/**
 * Gives '' while no terminal is drawn, so that polling can go on. No-break spaces in the rows
 * would keep phrases such as `? for shortcuts` from matching.
 */
const terminalText = () =>
  jarn.run<string>(
    'island.html',
    `document.querySelector('.xterm-rows')?.innerText.replaceAll('\\u00a0', ' ') ?? ''`,
  )

async function clickTerminal() {
  const frame = `document.querySelector('iframe[title="Jarn island"]')`
  const box = `document.querySelector('.xterm-screen').getBoundingClientRect().toJSON()`
  const place = async () => {
    // The terminal's box is relative to the island's frame, so both offsets are added, plus 20 to
    // land inside: a frame at 400, 30 and a box at 10, 50 give 430, 100.
    const outer = await jarn.onScreen<Point>(`${frame}.getBoundingClientRect().toJSON()`)
    const inner = await jarn.run<Point>('island.html', box)
    return { x: outer.x + inner.x + 20, y: outer.y + inner.y + 20 }
  }
  // The island lets clicks through until it has noticed the pointer.
  await soon(async () => {
    const { x, y } = await place()
    await jarn.person.call('movePointer', { x, y })
    return jarn.onScreen(`document.elementFromPoint(${x}, ${y}) === ${frame}`)
  }).toBe(true)
  await jarn.person.call('click', await place())
}

beforeAll(async () => {
  for (const permission of ['accessibility', 'automation', 'screen'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

it('starts a coding agent, in whose terminal the user answers it, and reports its exit code', async () => {
  const shop = join(jarn.home, 'code', 'shop')
  mkdirSync(shop, { recursive: true })
  await jarn.run('island.html', `jarnIsland.addBackgroundProject(${JSON.stringify(shop)})`)
  await jarn.summon()
  // Returns whether the button was there, so that `soon` tries again until it is drawn and stops
  // after the first click.
  const openList = `(() => {
    const button = document.querySelector('[data-tour=live]')
    button?.click()
    return button !== null
  })()`
  await soon(() => jarn.run('island.html', openList)).toBe(true)
  await jarn.press('＋ New terminal', 'island.html')
  // The button is off until the form has its projects.
  const isReady = `[...document.querySelectorAll('button:enabled')].some((button) => button.textContent === 'Start terminal')`
  await soon(() => jarn.run('island.html', isReady)).toBe(true)
  await jarn.press('Start terminal', 'island.html')
  await soon(terminalText).toContain('? for shortcuts')
  const typeInTerminal = async (text: string) => {
    await jarn.person.call('typeText', { text })
    await jarn.person.call('pressKeys', { keys: 'enter' })
  }
  await clickTerminal()
  await typeInTerminal('run npm publish')
  await soon(terminalText).toContain('Do you want to proceed?')
  await jarn.person.call('typeText', { text: '2' })
  await soon(terminalText).toContain('I left it.')
  await typeInTerminal('crash')
  await soon(jarn.island).toContain('Claude Code exited with code 2.')
  expect(await tasks()).toMatchObject([{ status: 'failed', provider: 'claude', steps: [{ exitCode: 2 }] }])
})

const start = (goal: string, more: object = {}) =>
  jarn.run<BackgroundTask>(
    'island.html',
    `jarnIsland.startBackgroundTask(${JSON.stringify({ kind: 'agent-task', projectPath: '', goal, ...more })})`,
  )
/**
 * Undefined until the task is listed. Goals must differ between tests, since `find` returns the
 * first match.
 */
const taskOf = async (goal: string) => (await tasks()).find((task) => task.goal === goal)
const statusOf = async (goal: string) => (await taskOf(goal))?.status
/** Answers as the task's card does: tries again while the run that asked has not ended yet. */
const answer = (task: BackgroundTask, text: string) =>
  soon.passes(() =>
    jarn.run('island.html', `jarnIsland.controlBackgroundTask('${task.id}', 'message', { text: '${text}' })`),
  )

it('asks once before it looks at another machine, asks again before a change there, and forgets the yes', async () => {
  // Two commands that read, then one that changes: a single yes must cover the first two, and
  // `touch` must raise a question of its own.
  const log = 'Run ssh build-box cat build.log, then run ssh build-box ls, then run ssh build-box touch fixed'
  await start(log)
  await soon(async () => (await taskOf(log))?.question).toContain(
    'Okay to look around on build-box over ssh?',
  )
  await answer((await taskOf(log))!, 'Yes')
  await soon(async () => (await taskOf(log))?.question).toContain('`ssh')
  const { question, steps } = (await taskOf(log))!
  expect(question).toContain('touch fixed')
  // The file's own text doesn't name `build.log`, so this looks for the listing by `ls`, which had
  // to run without a question.
  expect(steps.map(({ output }) => output).join()).toContain('build.log')
  await answer((await taskOf(log))!, 'No')
  await soon(() => statusOf(log)).toBe('completed')
  expect(existsSync(join(jarn.home, 'machines/build-box/fixed'))).toBe(false)

  // The yes must outlast a restart: the next task completes without anyone answering it.
  await jarn.quit()
  await jarn.start()
  const later = 'Run ssh build-box cat build.log'
  await start(later)
  await soon(() => statusOf(later)).toBe('completed')
  expect((await taskOf(later))!.summary).toContain('the disk is full')

  await jarn.ask('Forget the build machine')
  await soon(jarn.island).toContain('I will ask again before looking around on build-box')
  // The forgetting must outlast a restart too, so even a mere `ls` has to wait for an answer
  // again.
  await jarn.quit()
  await jarn.start()
  const last = 'Run ssh build-box ls'
  await start(last)
  await soon(() => statusOf(last)).toBe('waiting_for_input')
})

/**
 * Builds the model's reply to a planner request. After `continue` the model is asked again once
 * the steps are done, so a run that gets that far needs a further reply in the queue.
 */
const planOf = (
  next: 'done' | 'continue',
  ...steps: (Pick<WireStep, 'id' | 'tool'> & Partial<WireStep>)[]
) => ({
  json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps: steps.map(wireStep), next }),
})

it('reads what it was given, and pastes the result into Notes once, after two restarts and once the user writes no more', async () => {
  const brief =
    'Read .jarn-sources/rome.md, then look at https://harbour-ferries.com, then write # Rome in May to jarn-draft.md, then ask Shall I finish?'
  const sources = ['~/Documents/rome.md', 'https://harbour-ferries.com/']
  jarn.model.queue(
    planOf('done', {
      id: 'hand',
      tool: 'delegate',
      text: brief,
      effect: 'change',
      input: JSON.stringify({ sources, deliver: 'Notes' }),
    }),
  )
  await jarn.ask('Put my notes on Rome and the ferry page together, for Notes')
  const task = async () => (await tasks()).find(({ deliver }) => deliver)
  await soon(async () => (await task())?.question).toContain('Shall I finish?')
  const outputs = (await task())!.steps.map(({ output }) => output).join()
  expect(outputs).toContain('Three days in May')
  expect(outputs).toContain('ferr')
  const draft = join((await task())!.workspacePath!, 'jarn-draft.md')

  await jarn.quit()
  await jarn.start()
  // The paste below takes its text from the output of the step `draft`, by `{{out:draft}}`, so the
  // id must be the same in both.
  const opensNotes = planOf(
    'continue',
    { id: 'draft', tool: 'files', action: 'read', target: draft },
    { id: 'notes', tool: 'open', target: 'Notes' },
  )
  const writesAgain = Promise.withResolvers<void>()
  const asksElsewhere = Promise.withResolvers<void>()
  const quits = Promise.withResolvers<void>()
  // The order of these replies follows the steps below. The first three attempts to paste are held
  // until something has interrupted them: the user writes, another ask is made (answered by `Mount
  // Everest.`), the application is killed. The fourth attempt gets its plan at once, then the
  // paste and the closing words.
  jarn.model.queue(
    { ...opensNotes, holdUntil: writesAgain.promise },
    { ...opensNotes, holdUntil: asksElsewhere.promise },
    answerWith('Mount Everest.'),
    { ...opensNotes, holdUntil: quits.promise },
    opensNotes,
    planOf('continue', {
      id: 'paste',
      tool: 'computer',
      target: 'Notes',
      text: 'Paste it',
      effect: 'change',
      input: JSON.stringify({ do: [{ key: 'cmd+n' }, { paste: '{{out:draft}}' }] }),
    }),
    answerWith('It is in Notes.'),
  )
  await jarn.press('Close', 'island.html')
  await soon(jarn.shownWindows).not.toContain('Jarn island')
  await jarn.press('Chat', '#dock')
  await soon(() => jarn.onScreen('document.activeElement.ariaLabel')).toBe('Message')
  const shown = await jarn.recordIsland()
  const notes = () =>
    jarn.onScreen<string>(`document.querySelector('.window[data-app=Notes] textarea')?.value ?? ''`)
  let message = ''
  // The number is the length typed so far, so the words differ: `word0`, `word6`, `word12`. The
  // pause of a second stays far below `LEFT_ALONE_MS`, so the user counts as still writing.
  const writeWord = async () => {
    const word = `word${message.length} `
    message += word
    await jarn.person.call('typeText', { text: word })
    await sleep(1000)
  }
  // A word just before the yes makes the user's last key recent when the task finishes, so the
  // paste has to wait.
  await writeWord()
  await answer((await task())!, 'Yes')
  const line = 'A background task finished. Its result goes into Notes once you pause.'
  await soon.passes(async () => {
    await writeWord()
    expect(await shown()).toContain(line)
  })
  // The Chat field must hold exactly what was typed, which shows that no key was lost or went
  // elsewhere, while Notes stays empty.
  const writeOn = async () => {
    for (let words = 0; words < 5; words++) await writeWord()
    expect(await jarn.onScreen(`document.querySelector('[data-app=Chat] input').value`)).toBe(message)
    expect(await notes()).toBe('')
    expect((await task())!.delivered).not.toBe(true)
  }
  await writeOn()

  const pastes = () =>
    jarn.model.requests('plan').filter(({ ask }) => ask.startsWith('Paste the finished')).length
  await soon(pastes, LEFT_ALONE_MS).toBe(1)
  // The key comes before the held plan is released, so that the plan arrives when the user is
  // already writing again.
  await writeWord()
  writesAgain.resolve()
  await writeOn()

  await soon(pastes, LEFT_ALONE_MS).toBe(2)
  // As from the phone, without a key on this computer.
  await jarn.run('island.html', `jarnIsland.submitAsk('What is the tallest mountain?')`)
  await soon(shown).toContain('Mount Everest.')
  asksElsewhere.resolve()

  await soon(pastes, LEFT_ALONE_MS).toBe(3)
  // As when the system restarts, without a key or a click.
  await jarn.kill('SIGTERM')
  // Released after the kill, so that the held plan cannot be carried out by the application that
  // asked for it.
  quits.resolve()
  await jarn.start()

  await soon(notes, LEFT_ALONE_MS).toContain('# Rome in May')
  await soon(jarn.island).toContain('It is in Notes.')
  // One occurrence splits the text into two pieces; a second paste would make three.
  expect((await notes()).split('# Rome in May')).toHaveLength(2)
  expect((await task())!.delivered).toBe(true)
})
