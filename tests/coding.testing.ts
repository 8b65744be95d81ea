import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import { installCodingAgent } from '../practice/coding-agent/install.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { AgentSession } from '../src/shared/coding/live-work.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import type { SessionRow } from '../src/shared/loop/situation.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { type JarnOptions, jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

/** A practice world with the scripted Claude Code, for asks about the sessions in the user's terminal. */
export function codingForTests(options?: JarnOptions) {
  const jarn = jarnForTests({ prepare: () => installCodingAgent(jarn.home), ...options })
  const folderOf = (project: string) => join(jarn.home, 'code', project)
  const untilIdle = () =>
    soon(() => jarn.run('island.html', `!document.querySelector('.notch[data-mode=working]')`)).toBe(true)
  let looks = 0

  const coding = {
    jarn,
    folderOf,

    /** Grants what the work in terminals needs, signs in, and creates the projects' folders. */
    async begin(...projects: string[]) {
      for (const permission of ['accessibility', 'automation', 'screen'] as const)
        await jarn.person.call('setPermission', { permission, word: 'granted' })
      await jarn.signIn()
      for (const project of projects) mkdirSync(folderOf(project), { recursive: true })
    },

    terminalText: () =>
      jarn.onScreen<string>(`document.querySelector('[data-app=Terminal]')?.innerText ?? ''`),

    async typeInTerminal(line: string) {
      await jarn.press('Terminal', '#dock')
      await jarn.person.call('typeText', { text: line })
      await jarn.person.call('pressKeys', { keys: 'enter' })
    },

    /** Starts Claude Code in a project, in a new tab. */
    async openAgent(project: string) {
      await jarn.press('Terminal', '#dock')
      await jarn.person.call('pressKeys', { keys: 'cmd+t' })
      await coding.typeInTerminal(`cd ~/code/${project} && claude`)
      await soon(coding.terminalText).toContain('? for shortcuts')
    },

    sessions: () => jarn.run<AgentSession[]>('island.html', 'jarnIsland.getAgentSessions()'),

    /** What the scripted Claude Code has written into a project. */
    written(project: string) {
      const path = join(folderOf(project), 'agent.ts')
      return existsSync(path) ? readFileSync(path, 'utf8') : ''
    },

    /** Asks with one session step for each plan, and returns what became of the steps. */
    async ask(said: string, ...steps: Partial<WireStep>[]) {
      await untilIdle()
      const plans = steps.map((step) => ({
        json: wirePlan({
          interpretation: emptyInterpretation('do', 'result'),
          steps: [wireStep({ id: 'act', tool: 'session', effect: 'change', ...step })],
          next: 'continue',
        }),
      }))
      jarn.model.reset()
      jarn.model.queue(...plans, answerWith('All right.'))
      await jarn.ask(said)
      await soon(() => entriesOf(loggedAsk(jarn.userData, said), 'end')).toHaveLength(1)
      return entriesOf(loggedAsk(jarn.userData, said), 'step')
        .map(({ result }) => result)
        .filter(({ tool }) => tool !== 'answer')
    },

    /** The sessions as the planner is told of them, once they are as many. */
    async sessionRows(count: number): Promise<SessionRow[]> {
      let rows: SessionRow[] = []
      await soon.passes(async () => {
        const said = `What is open? ${++looks}`
        await coding.ask(said)
        const text = jarn.model.requests('plan').find((request) => request.ask === said)?.text ?? ''
        const [, situation = '{}'] = /<situation[^>]*>\n(.*?)\n<\/situation>/s.exec(text) ?? []
        rows = JSON.parse(situation).sessions ?? []
        expect(rows).toHaveLength(count)
      })
      return rows
    },
  }
  return coding
}
