/*
 * Drives a window through asks, replies and messages from the main process, and checks what the
 * island shows and which calls were made. Each of the window tests opens a window of its own, so
 * no offer or answer carries over. The last test needs no window: it mounts the backend settings
 * on mock functions.
 */
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { RECONNECT_OFFER_CHANNEL } from '../../../../shared/ipc/workspaces.ts'
import { openWindow } from '../app.testing.ts'
import { mountBackendSettings } from './backend-settings.ts'

const { workspaces } = IPC_DOMAIN

it('saves no workspace when the ask is stopped while the picker is open', async () => {
  const page = await openWindow()
  // The pick stays open until the test rejects it, so both the stop and the next ask come before
  // the picker ends.
  const pick = Promise.withResolvers<never>()
  page.main.answer(workspaces, 'jarn:workspaces:pick', () => pick.promise)
  await page.ask('Save this as my thesis workspace')
  page.stop()
  await page.ask('who wrote Emma?')
  // This late failure belongs to the stopped ask, and must neither save a workspace nor touch the
  // island of the new one.
  pick.reject(new Error('closed'))
  await page.wait()
  expect(page.main.calls(workspaces, 'jarn:workspaces:save')).toEqual([])
  expect(page.island()).toMatchObject({ task: 'Who wrote Emma?', active: true, answer: '' })
})

it('asks which workspace a plan means that hands the order back, when two fit', async () => {
  const saved = ['Oslo trip', 'Rome trip'].map((name, at) => ({ id: `w${at}`, name, savedAt: 1 }))
  const page = await openWindow((main) =>
    main.answer(workspaces, 'jarn:workspaces:list', () => saved as never),
  )
  await page.ask('I want to plan the trip again, bring its windows back')
  // The ordered name "trip" is part of both saved names, so it settles on neither, and the user
  // has to choose.
  page.send({ kind: 'workspace', order: { kind: 'open', name: 'trip' } })
  await page.end({ done_basis: 'verified' })
  expect(page.island()).toMatchObject({
    question: 'Which workspace?',
    choices: ['Oslo trip', 'Rome trip'],
  })
})

it('says why a running ask waits while the network is gone, and that it goes on', async () => {
  const page = await openWindow()
  // An update with an empty intent flattens to nothing, which leaves only the lines that were
  // told.
  const intents = () =>
    page.main.calls(IPC_DOMAIN.island, 'jarn:island:update').flatMap(([{ intent }]) => intent || [])
  const change = (event: 'online' | 'offline') => window.dispatchEvent(new Event(event))
  // The first loss and return happen while no ask runs and must add no line. Only the second pair,
  // during the ask, gives the two expected lines.
  change('offline')
  change('online')
  await page.ask('open Notes')
  change('offline')
  change('online')
  expect(intents()).toEqual(["I can't reach the internet right now.", "I'm back online."])
})

it("offers a reconnected display's workspace after the running task, and withdraws the offer with the display", async () => {
  const page = await openWindow()
  const chip = { displayKey: 'd1', display: 'Studio Display', workspaceId: 'w1', workspace: 'thesis' }
  await page.ask('open Notes')
  page.main.emit(workspaces, RECONNECT_OFFER_CHANNEL, chip)
  // The offer has arrived but is held back, since the task still runs.
  expect(page.island().question).toBe('')
  await page.end({ done_basis: 'verified' })
  await page.wait(10_000)
  expect(page.island().question).toBe('Studio Display is connected again. Open your thesis workspace?')
  // A null in place of a chip withdraws the offer, and the question that is already up has to go
  // with it.
  page.main.emit(workspaces, RECONNECT_OFFER_CHANNEL, null)
  expect(page.island()).toMatchObject({ question: '', active: false })
})

it("offers a display's workspace no more after the second no", async () => {
  const page = await openWindow()
  const offer = async (displayKey: string) => {
    const chip = { displayKey, display: 'Beamer', workspaceId: 'w1', workspace: 'talk' }
    page.main.emit(workspaces, RECONNECT_OFFER_CHANNEL, chip)
    await page.wait()
    return page.island().question
  }
  // Two noes are given for d2, so its third offer shows nothing. The offer for d3 still appears
  // although it names the same workspace, which shows that the noes count for the display and not
  // for the workspace.
  for (const _time of [1, 2]) {
    expect(await offer('d2')).toContain('Open your talk workspace?')
    await page.reply('no')
  }
  expect(await offer('d2')).toBe('')
  expect(await offer('d3')).toContain('Open your talk workspace?')
})

it("takes the account's character and use case without saving them back, and saves the next real change", async () => {
  const onUseCaseChanged = vi.fn()
  // Calls the listener that the mounted code has registered. Before it has registered one, the
  // optional call does nothing.
  const change = (useCase: string) => onUseCaseChanged.mock.calls[0]?.[0](useCase)
  // Setting the use case reports a change at once, just as a choice by the user would. The mounted
  // code has to tell this echo from a real change.
  const setUseCase = vi.fn(async (useCase: string) => change(useCase))
  const adoptCharacter = vi.fn()
  const saveUserSettings = vi.fn()
  mountBackendSettings({
    jarn: {
      getVoice: async () => null,
      getUseCase: async () => 'school',
      setVoice: vi.fn(),
      adoptCharacter,
      onAuthChanged: vi.fn(),
      setUseCase,
      onUseCaseChanged,
    },
    choices: {
      fetchUserSettings: vi.fn().mockResolvedValue({ useCase: 'work', character: 'mint' }),
      fetchUserSavedUrls: vi.fn(),
      saveUserSettings,
    },
  })
  // The page holds "school" and the account "work", so the account's value wins. The settings
  // arrive asynchronously, hence the wait before the other checks.
  await soon(() => setUseCase.mock.calls).toEqual([['work']])
  expect(adoptCharacter.mock.calls).toEqual([['mint']])
  change('everyday')
  // One call in all: the echo of "work" was not saved back, and "everyday" was.
  expect(saveUserSettings.mock.calls).toEqual([[{ useCase: 'everyday' }]])
})
