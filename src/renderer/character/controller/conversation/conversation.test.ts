import { describe, expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { personalMemory, sessionStore } from '../../../not-yet/memory.ts'
import { testPageMemory } from '../../../shared/memory/page-memory.testing.ts'
import { CurrentTask } from '../current-task.ts'
import { LearnedMemories } from './learned-memories.ts'
import type { WorkSession } from './memory-interfaces.ts'
import { TaskSessions } from './task-sessions.ts'

describe('TaskSessions', () => {
  const sessionOf = (id: string): WorkSession => ({ id, status: 'active', subject: '', summary: '' })
  function sessionsFor(ask: string, joins: boolean) {
    const task = new CurrentTask()
    const remember = vi.fn()
    const store = {
      ...sessionStore,
      getActive: () => sessionOf('open'),
      setActive: sessionOf,
      create: () => sessionOf('new'),
      joinsOpenSession: () => joins,
      pauseActive: vi.fn(),
      appendTurn: vi.fn(),
    }
    // Only asks that begin with "what did you" count as recent, which is what keeps the second
    // case below out of memory.
    const classifyAsk = (prompt: string) => (prompt.startsWith('what did you') ? 'recent' : '')
    const sessions = new TaskSessions(task, store, {
      ...personalMemory,
      readMemory: () => [],
      remember,
      classifyAsk,
    })
    task.begin(ask, 'typed')
    sessions.ensureTaskSession()
    return { sessions, store, remember }
  }

  // Joining keeps the open session and pauses nothing. Not joining pauses it once and creates
  // "new".
  it.each([
    [true, 'open', 0],
    [false, 'new', 1],
  ])('with joins=%s takes the %s session', (joins, id, pauses) => {
    const { sessions, store } = sessionsFor('open Notes', joins)
    expect([sessions.session?.id, store.pauseActive.mock.calls.length]).toEqual([id, pauses])
  })

  it.each([
    ['open Notes', ['Asked "open Notes", did not finish: It hung.']],
    ['what did you just do', []],
  ])('records "%s" once and remembers %j', (ask, remembered) => {
    const { sessions, store, remember } = sessionsFor(ask, true)
    // The second call repeats the first for the same task and must add neither a turn nor a
    // memory.
    sessions.sessionRecordTurn('It hung.', false)
    sessions.sessionRecordTurn('It hung.', false)
    expect(store.appendTurn).toHaveBeenCalledTimes(1)
    expect(remember.mock.calls.map(([{ text }]) => text)).toEqual(remembered)
  })
})

describe('LearnedMemories', () => {
  function learning() {
    const memory = testPageMemory()
    const store = {
      ...memory,
      ...personalMemory,
      loopMemoryWrite: vi.fn(),
      rememberDurably: vi.fn(memory.rememberDurably),
    }
    const learned = new LearnedMemories(store, sessionStore)
    // The ask is noted before a case changes the account or the wipe count, so the save can tell
    // that something changed in between.
    learned.noteAskSent('ask-1', undefined)
    return { learned, store }
  }

  it.each([
    ['the account changed', { memoryBridgeScope: () => 'other' }],
    ['memory was wiped', { memoryWipeGeneration: () => 1 }],
  ])('saves nothing when %s since the ask began', (_, change) => {
    const { learned, store } = learning()
    // Changes the very object that `learned` holds, so the new scope or generation is what it
    // reads when it saves.
    Object.assign(store, change)
    learned.saveLoopLearned('ask-1', ['Likes tea'], ['Never use Mail'])
    expect([store.loopMemoryWrite.mock.calls, store.rememberDurably.mock.calls]).toEqual([[], []])
  })

  it('queues the last three distinct rules for mention', async () => {
    const { learned } = learning()
    learned.saveLoopLearned(
      'ask-1',
      [],
      ['The rule a', 'The rule b', 'The rule c', 'The rule d', 'The rule d'],
    )
    // The five rules hold four distinct ones, of which the last three stay, so "The rule a" drops
    // out. Rules are saved through a promise, hence the wait.
    await soon(() => learned.pendingLearnedRuleMentions).toEqual(['The rule b', 'The rule c', 'The rule d'])
  })
})
