/*
 * Opens links that belong to apps, after checking the scheme and any file that the link names. A
 * "settings:" link is first turned into the system's own address, and then passes the same checks.
 * Refusals come before `beforeOpen`, so a refused link leaves the ask's footprint untouched.
 */
import { realpath } from 'node:fs/promises'
import { settingsPaneUri } from '../../../../shared/desktop/settings-panes.ts'
import type { OpenResult } from '../../tools/open/deps.ts'
import type { OpenerDeps, OpeningAsk } from './deps.ts'

const SPOTIFY_SEARCH_SETTLE_MS = 700

/** The schemes that may be opened, with their apps. An empty name stands for the user's default app. */
const LINK_APPS = new Map(
  Object.entries({
    http: '',
    mailto: '',
    tel: '',
    sms: 'Messages',
    facetime: 'FaceTime',
    maps: 'Maps',
    music: 'Music',
    'x-apple.systempreferences': 'System Settings',
    'ms-settings': 'Settings',
    cursor: 'Cursor',
    discord: 'Discord',
    figma: 'Figma',
    linear: 'Linear',
    msteams: 'Microsoft Teams',
    notion: 'Notion',
    obsidian: 'Obsidian',
    slack: 'Slack',
    spotify: 'Spotify',
    vscode: 'Visual Studio Code',
    whatsapp: 'WhatsApp',
    zoommtg: 'zoom.us',
  }),
)

/** The file that an editor link such as "vscode://file/…" names. */
function fileOfLink(url: string): string | undefined {
  const [, path] = /^[a-z]+:\/\/file(\/(?:[a-z]:)?[^:?#]*)/i.exec(url) ?? []
  const plain = path?.replace(/^\/(?=[a-z]:)/i, '')
  try {
    return plain && decodeURIComponent(plain)
  } catch {
    // A malformed escape such as "%zz" makes decoding throw, and the path is then used as written.
    return plain
  }
}

export async function openAppLink(
  { os, loopOs, isBlockedPath, sleep }: OpenerDeps,
  ask: OpeningAsk,
  link: string,
  signal?: AbortSignal,
): Promise<OpenResult> {
  const [, pane] = /^settings:(\w+)$/i.exec(link) ?? []
  const url = pane ? settingsPaneUri(pane.toLowerCase(), os.name) : link
  if (!url) return { ok: false, error: 'not_found' }
  const app = LINK_APPS.get(url.split(':', 1)[0]!.toLowerCase())
  // Compared with undefined because an empty name is a permitted scheme.
  if (app === undefined) return { ok: false, error: 'scheme_not_allowed' }
  const file = fileOfLink(url)
  if (file) {
    const path = os.path.normalize(file)
    // A symbolic link could lead into a blocked folder, so its target is checked too. A file that
    // doesn't exist is judged by its path alone.
    const real = await realpath(path).catch(() => path)
    if (isBlockedPath(path) || isBlockedPath(real)) return { ok: false, error: 'not_allowed' }
  }
  await ask.beforeOpen()
  // The ask may have been cancelled while `beforeOpen` was running.
  if (signal?.aborted) return { ok: false, error: 'cancelled' }
  if (!(await loopOs.openLink(url.replaceAll(' ', '%20')))) return { ok: false, error: 'launch_failed' }
  if (/^spotify:search:/i.test(url) && !signal?.aborted) await sleep(SPOTIFY_SEARCH_SETTLE_MS)
  // Which default app took the link is unknown here, so none is recorded.
  if (!app) return { ok: true }
  ask.footprint.openedApps.add(app)
  return { ok: true, app }
}
