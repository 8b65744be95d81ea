/*
 * Checks how requests for the camera and the microphone are told apart, by catching the two
 * handlers that `decide` installs in a faked session and calling them directly. `pageOf` returns
 * the contents themselves, so a plain object passes for a known page.
 */
import { expect, it, vi } from 'vitest'

type Details = { mediaTypes?: string[]; mediaType?: string }
let request: (contents: object, permission: string, answer: () => void, details: Details) => void
let check: (contents: object, permission: string, origin: string, details: Details) => boolean
vi.mock('electron', () => ({
  session: {
    defaultSession: {
      setPermissionRequestHandler: (handler: typeof request) => {
        request = handler
      },
      setPermissionCheckHandler: (handler: typeof check) => {
        check = handler
      },
    },
  },
}))
vi.mock('./pages.ts', () => ({ pageOf: (contents: object) => contents }))

it('tells a request for the camera from one for the microphone', async () => {
  const { createPermissions } = await import('./permissions.ts')
  const heard: string[] = []
  createPermissions().decide(
    (_page, permission) => heard.push(permission),
    (_page, permission) => heard.push(permission) > 0,
  )
  request({}, 'media', () => {}, { mediaTypes: ['audio'] })
  // A request for both is reported once, as the camera.
  request({}, 'media', () => {}, { mediaTypes: ['audio', 'video'] })
  check({}, 'media', '', { mediaType: 'audio' })
  check({}, 'media', '', { mediaType: 'video' })
  expect(heard).toEqual(['media', 'camera', 'media', 'camera'])
})
