import { redactUrl } from '../../../../shared/redaction/redact.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { ToolReceipt } from '../../loop/tool-contract.ts'
import { desktopAppLinkFor } from './desktop-links.ts'
import { redirectsAtOnce } from './landed-url.ts'
import { failedToOpen, isRunning, type OpenRun, runningApps } from './run.ts'

const TITLE_URL_MAX = 100
const ASKS_FOR_BROWSER =
  /\b(?:(?:in|on|with|using) (?:the |my |a )?(?:web )?(?:browser|chrome|safari|firefox|edge|brave|arc)|on the web|web ?(?:site|page|version|app)|new tab)\b/i

/** Opens a service's address in its desktop app. Returns nothing when the browser should take it. */
async function tryPromoteToDesktop(run: OpenRun, address: string): Promise<ToolReceipt | undefined> {
  const { deps, situation, signal } = run
  if (ASKS_FOR_BROWSER.test(situation.ask.said)) return undefined
  const link = desktopAppLinkFor(address, run.inApp ? [run.inApp] : [...runningApps(run), ...run.installed])
  if (!link) return undefined
  const cold = !isRunning(run, link.app)
  if (link.kind === 'link') {
    const { ok, app = link.app } = await deps.openLink(link.url, signal)
    const data = { link: true, app, url: link.url, ...presentFields({ cold }) }
    return ok ? { ok, reused: false, out: `opened it in ${app}`, data } : undefined
  }
  const { ok } = await (cold ? deps.openApp(link.app) : deps.activateApp(link.app))
  const data = { link: true, app: link.app, ...presentFields({ cold }) }
  return ok ? { ok, reused: !cold, out: `opened ${link.app}`, data } : undefined
}

async function noteUrlArtifact({ saveArtifact }: OpenRun, address: string): Promise<string | undefined> {
  if (!/^https:\/\/\S+$/.test(address) || !URL.canParse(address)) return undefined
  const title = `Link: ${address.slice(0, TITLE_URL_MAX)}`
  return saveArtifact({ kind: 'url', title, text: `${address} — open` }).catch(() => undefined)
}

async function openInBrowser(run: OpenRun, address: string): Promise<ToolReceipt> {
  const { deps, isNew, follow, inApp, signal, situation } = run
  const creates = redirectsAtOnce(address)
  const shown = isNew || creates || inApp ? null : await deps.frontTabShows(address)
  if (shown) return { ok: true, reused: true, out: `${shown.app} already shows the page`, data: shown }

  const opened = await deps.openUrl(address, {
    newTab: isNew,
    follow,
    ...presentFields({ followed: situation.front.url }),
    browser: inApp,
    signal,
  })
  if (!opened.ok) return failedToOpen(redactUrl(address), opened)
  const { app } = opened
  // Right after an ordinary open, the browser may still report the page that it showed before.
  const landed = creates && app ? await deps.landedUrl(app, address) : null
  const url = landed ?? address
  return {
    ok: true,
    reused: false,
    out: `opened ${landed ?? redactUrl(address)}${app ? ` in ${app}` : ''}`,
    ...presentFields({ artifact: await noteUrlArtifact(run, url) }),
    // A creating address lands on another host, so the asked address cannot be checked.
    data: { url, ...presentFields({ app, link: !!landed, cold: !app || !isRunning(run, app) }) },
  }
}

export const openAddress = async (run: OpenRun, address: string): Promise<ToolReceipt> =>
  (await tryPromoteToDesktop(run, address)) ?? openInBrowser(run, address)

/** Such a link only writes a mail or a message. A link to a person without a text just opens the conversation. */
function draftReport(url: string): string | undefined {
  if (/^mailto:/i.test(url)) return 'Opened a mail for you to send'
  return /^(?:sms|whatsapp):.*[?&](?:body|text)=[^&]/i.test(url)
    ? 'Opened a message for you to send'
    : undefined
}

/** Opens a link with an app's own scheme, such as "mailto:". */
export async function openAppLink(run: OpenRun, url: string): Promise<ToolReceipt> {
  const opened = await run.deps.openLink(url, run.signal)
  if (!opened.ok) return failedToOpen('the link', opened)
  const { app } = opened
  const data = {
    link: true,
    url,
    ...presentFields({ app, unread: !app, cold: !!app && !isRunning(run, app), report: draftReport(url) }),
  }
  return { ok: true, reused: false, out: `opened the link${app ? ` in ${app}` : ''}`, data }
}
