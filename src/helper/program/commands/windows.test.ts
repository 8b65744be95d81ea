/*
 * Checks that `meeting` still answers from the microphone when `front()` rejects: process 80 is
 * not the excluded 71 and has no ancestors, so `other` is true.
 */
import { expect, test } from 'vitest'
import type { Apps } from '../back.ts'
import { createAppCommands } from './windows.ts'

test('tells who records also while no app is in front', async () => {
  const apps = { front: () => Promise.reject(new Error('no-front-app')) } as unknown as Apps
  const microphoneUse = async () => ({ device: true, recorders: [{ pid: 80, ancestors: [] }] })
  const { meeting } = createAppCommands(apps, { microphoneUse })
  const call = { args: ['--exclude-pids=71'], input: '', signal: new AbortController().signal }
  expect(await meeting!(call)).toEqual({ ok: true, mic: { other: true, device: true } })
})
