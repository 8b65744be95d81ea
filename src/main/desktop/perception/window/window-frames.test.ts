import { expect, it, vi } from 'vitest'
import type { GuideElement } from '../../../../shared/desktop/guide-element.ts'
import { levelAt, passwordRow, plainImage } from '../pictures.testing.ts'
import { createScreenPrefetch } from './prefetch.ts'
import { createWindowFrames, type WindowFramesDeps } from './window-frames.ts'

interface Scene {
  app?: string
  exe?: string
  title?: string
  url?: string
  rows?: GuideElement[]
  /** Whether the windows can be listed. */
  ok?: boolean
}

const labelled = (tag: string, label: string) => ({
  index: 0,
  inViewport: true,
  tag,
  label,
  bbox: { x: 0, y: 0, w: 9, h: 9 },
})

function framesOf(scene: Scene) {
  const { app = 'Safari', exe, title = 'Tides', url = 'https://example.com/', rows = [], ok = true } = scene
  const window = { id: 5, app, exe, title, pid: 7, z: 1, onScreen: true, x: 100, y: 100, w: 400, h: 200 }
  const overlay = { ...window, id: 3, app: 'Video', title: 'Film', pid: 9, z: 0, overlay: true }
  const picture = () => plainImage(800, 400).png().toBuffer()
  const take = vi.fn(picture)
  const deps = {
    screen: { displayNearest: () => ({ bounds: { x: 0, y: 0, width: 1000, height: 800 } }) },
    apps: {
      getFrontmostAppInfo: async () => ({ name: 'Jarn' }),
      isJarnApp: (name: string) => name === 'Jarn',
      resolveUserFrontmostApp: async () => ({ name: app }),
      frontmostBrowserUrl: async () => url,
    },
    listWindows: async () => ({
      ok,
      windows: ok ? [{ ...window, id: 4, app: 'Jarn', pid: 1, z: 0 }, overlay, window] : [],
    }),
    elementsAtDetailed: async () => ({ elements: rows, partial: false }),
    readLive: () => null,
    captureRegionJpeg: async () => ({ screenshot: (await take()).toString('base64') }),
    captureWindowPng: take,
    screenCaptureAllowed: () => true,
    screenRecordingGranted: () => true,
  }
  return { take, frames: createWindowFrames(deps as unknown as WindowFramesDeps) }
}

it("pictures the user's window with its password field blacked out", async () => {
  const { frames } = framesOf({ rows: [labelled('text', 'Password'), passwordRow(100, 100, 200, 100)] })
  for (const frame of [await frames.windowFrame(), await frames.windowByIdFrame(5)]) {
    const data = frame && 'data' in frame ? frame.data : ''
    expect([await levelAt(data, 0.4, 0.4), await levelAt(data, 0.6, 0.6)]).toEqual([0, 255])
  }
})

it.each<[string, Scene, string]>([
  ['a password manager', { app: '1Password 8' }, 'sensitive'],
  ['a password manager by its executable', { app: 'Tresor', exe: 'Bitwarden.exe' }, 'sensitive'],
  ['a private window by its title', { title: 'Tides — Private Browsing' }, 'sensitive'],
  ['a private window by its toolbar', { rows: [labelled('button', 'Incognito')] }, 'sensitive'],
  ['a sign-in page', { url: 'https://example.com/users/sign_in?next=1' }, 'sensitive'],
  ['a page of tokens', { url: 'https://example.com/settings/tokens/new' }, 'sensitive'],
  ['a password field without a frame', { rows: [passwordRow(0, 0, 0, 0)] }, 'unplaceable_secure_row'],
  ['a visible key', { rows: [labelled('text', `ghp_${'aB3'.repeat(12)}`)] }, 'shows_secrets'],
  ['a form at an unknown address', { url: '', rows: [passwordRow(0, 0, 9, 9)] }, 'browser_no_url'],
])('takes no picture of %s', async (_name, scene, reason) => {
  const { frames, take } = framesOf(scene)
  expect([await frames.windowFrame(), frames.lastFrameSkip()]).toEqual([null, reason])
  expect(await frames.windowByIdFrame(5)).toHaveProperty('none')
  expect(take).not.toHaveBeenCalled()
  expect(await frames.userWindowIsPrivate()).toBe(true)
})

it('counts a window as private when it has a password field, and an ordinary one as not', async () => {
  expect(await framesOf({ rows: [passwordRow(100, 100, 200, 100)] }).frames.userWindowIsPrivate()).toBe(true)
  expect(await framesOf({ rows: [labelled('text', 'High tide')] }).frames.userWindowIsPrivate()).toBe(false)
})

it('rejects a read of the private areas that must be known while the windows can not be listed', async () => {
  const { frames } = framesOf({ app: '1Password 8' })
  expect(await frames.privateAreasNow({ required: true })).toEqual([{ x: 100, y: 100, w: 400, h: 200 }])
  const failing = framesOf({ ok: false }).frames
  await expect(failing.privateAreasNow({ required: true })).rejects.toThrow()
  expect(await failing.privateAreasNow()).toEqual([])
})

it('reads once while the user types, and again after an empty read or in another app', async () => {
  let app = 'Notes'
  const dumpText = vi.fn(async () => ({ text: `in ${app}`, app })).mockResolvedValueOnce({ text: '', app })
  const prefetch = createScreenPrefetch({
    frontApp: () => app,
    storeText: () => null,
    storeSettle: async () => false,
    dumpText,
    windowFrame: async () => null,
  })
  expect(await prefetch.text()).toBeNull()
  prefetch.start('typing')
  prefetch.start('typing')
  expect(await prefetch.text()).toMatchObject({ text: 'in Notes' })
  expect(dumpText).toHaveBeenCalledTimes(2)
  app = 'Chat'
  expect(await prefetch.text()).toMatchObject({ text: 'in Chat' })
})
