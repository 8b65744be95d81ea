/*
 * Checks what a finished ask leaves behind: turns in the session store, and memories or rules
 * learned from it. Each group has a helper that builds fresh stores over test storage, so no case
 * sees the records of another.
 */
import { describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { StyleInForce } from '../../../shared/answer-style/style-in-force.ts'
import { testPageMemory, testStorage } from '../../../shared/memory/page-memory.testing.ts'
import { createProjectLearning } from '../../../shared/projects/project-learning.ts'
import { SessionStore } from '../../../shared/work-sessions/session-store.ts'
import { CurrentTask } from '../current-task.ts'
import { LearnedMemories } from './learned-memories.ts'
import { TaskSessions } from './task-sessions.ts'

const testStore = () => new SessionStore(testStorage(), () => 'ada')

describe('TaskSessions', () => {
  // Plays each ask to a failed end in the order the sessions need: begin the task, ensure a
  // session, record the turn. The reflection methods do nothing, as these cases don't look at
  // them.
  function sessionsFor(...asks: string[]) {
    const [task, store, memory] = [new CurrentTask(), testStore(), testPageMemory()]
    const reflection = { noteUserModelTurn() {}, endThread() {}, resetUserModelForAccount() {} }
    const projects = createProjectLearning(memory, {})
    const sessions = new TaskSessions(task, store, { ...memory, reflection, projects })
    for (const ask of asks) {
      task.begin(ask, 'typed')
      sessions.ensureTaskSession()
      sessions.sessionRecordTurn('It hung.', false)
    }
    return { sessions, store, memory }
  }

  it('records a follow-on in the open session and another ask in a new one', () => {
    // "make it shorter" joins the poem's session, which gives it two turns. "open Notes" starts a
    // second session and leaves the first paused.
    const { store } = sessionsFor('write a poem', 'make it shorter', 'open Notes')
    expect(store.listSessions().map(({ status, turnCount }) => [status, turnCount])).toEqual([
      ['active', 1],
      ['paused', 2],
    ])
  })

  it.each([
    ['open Notes', ['Asked "open Notes", did not finish: It hung.']],
    ['what did you just do', []],
  ])('records "%s" once and remembers %j', (ask, remembered) => {
    const { sessions, store, memory } = sessionsFor(ask)
    // The helper has already recorded this ask, so this second call must add neither a turn nor a
    // memory.
    sessions.sessionRecordTurn('It hung.', false)
    expect(store.getActive()?.turnCount).toBe(1)
    expect(memory.readMemory().map(({ text }) => text)).toEqual(remembered)
  })
})

describe('LearnedMemories', () => {
  function learning() {
    const memory = testPageMemory()
    // The spy on rememberDurably still calls the real one, so rules reach memory and can be read
    // back. loopMemoryWrite is a bare mock that stores nothing.
    const store = {
      ...memory,
      style: new StyleInForce(memory, () => true),
      loopMemoryWrite: vi.fn(),
      rememberDurably: vi.fn(memory.rememberDurably),
    }
    const sessions = testStore()
    const learned = new LearnedMemories(store, sessions)
    learned.noteAskSent('ask-1', undefined)
    return { learned, store, sessions }
  }

  it.each([
    ['the account changed', { memoryBridgeScope: () => 'other' }],
    ['memory was wiped', { memoryWipeGeneration: () => 1 }],
  ])('saves nothing when %s since the ask began', (_, change) => {
    const { learned, store } = learning()
    // The change must come after learning() has noted the ask as sent, and on the same object that
    // LearnedMemories holds. Otherwise there would be no difference between the start of the ask
    // and the save.
    Object.assign(store, change)
    learned.saveLoopLearned('ask-1', ['Likes tea'], ['Never use Mail'])
    expect([store.loopMemoryWrite.mock.calls, store.rememberDurably.mock.calls]).toEqual([[], []])
  })

  it('saves a rule about answers as a style', async () => {
    const { learned, store } = learning()
    learned.saveLoopLearned('ask-1', [], ['Always keep answers short'])
    // Saving finishes after saveLoopLearned returns, so the test waits for the mention before it
    // reads memory.
    await soon(() => learned.pendingLearnedRuleMentions).toHaveLength(1)
    expect(store.readMemory()).toMatchObject([{ claimKey: 'style:brevity', text: 'Keep answers brief.' }])
  })

  it('gives the ask in the history the ids of what was saved, and nothing that was refused', async () => {
    const { learned, store, sessions } = learning()
    const { id } = sessions.create('open Mail')!
    // The turn has to exist under the same ask id before the save, since the saved ids are
    // attached to it.
    sessions.appendTurn(id, { askId: 'ask-1' })
    // A null result stands for a refused write, so "Likes tea" gets no id and only the rule is
    // listed.
    store.loopMemoryWrite.mockResolvedValue(null)
    learned.saveLoopLearned('ask-1', ['Likes tea'], ['Never use Mail'])
    await soon(() => sessions.get(id)?.turns[0]?.memories).toBeDefined()
    const [rule] = store.readMemory()
    expect(sessions.get(id)?.turns[0]?.memories).toEqual([{ id: rule!.id, text: 'Never use Mail' }])
  })

  it('queues the last three distinct rules for mention', async () => {
    const { learned } = learning()
    learned.saveLoopLearned(
      'ask-1',
      [],
      ['The rule a', 'The rule b', 'The rule c', 'The rule d', 'The rule d'],
    )
    // The repeated "d" counts once, which leaves four rules, and the oldest, "a", falls out of the
    // queue.
    await soon(() => learned.pendingLearnedRuleMentions).toEqual(['The rule b', 'The rule c', 'The rule d'])
  })
})
