/*
 * Reports the system's own permissions and passes those that pages ask for to the application.
 * `decide` installs two handlers: one for requests, which may be answered later through a
 * callback, and one for checks, which has to return its verdict at once.
 */
import { session, systemPreferences } from 'electron'
import type { Permissions } from '../permissions.ts'
import { pageOf } from './pages.ts'

export function createPermissions(): Permissions {
  const mac = process.platform === 'darwin'
  return {
    mediaStatus: (kind) => systemPreferences.getMediaAccessStatus(kind),
    // Only a Mac has a prompt of its own; Windows has one switch for all applications.
    askForMicrophone: async () =>
      mac
        ? await systemPreferences.askForMediaAccess('microphone')
        : systemPreferences.getMediaAccessStatus('microphone') === 'granted',
    trustedForAccessibility: (prompt) => !mac || systemPreferences.isTrustedAccessibilityClient(prompt),
    decide(asked, checked) {
      session.defaultSession.setPermissionRequestHandler((contents, permission, answer, details) => {
        const page = pageOf(contents)
        const camera =
          permission === 'media' && 'mediaTypes' in details && details.mediaTypes?.includes('video')
        if (page) asked(page, camera ? 'camera' : permission, answer)
        else answer(false)
      })
      // Unlike a request, a check from unknown contents isn't refused here: `checked` gets null as
      // the page and has to decide.
      session.defaultSession.setPermissionCheckHandler((contents, permission, _origin, { mediaType }) =>
        checked((contents && pageOf(contents)) ?? null, mediaType === 'video' ? 'camera' : permission),
      )
    },
  }
}
