/*
 * Connects the two buttons of the update banner to the updater. Accepting picks an action from the
 * current update state: open the download page, download again, install, or queue the install.
 * Dismissing marks the banner as answered, stores the version in the ledger and closes the window.
 */
import type { MessageEndpoint } from '../../platform/messages.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { track } from '../telemetry/analytics/track.ts'
import type { InstallGate } from './install-gate.ts'
import type { Ledger } from './ledger.ts'
import type { UpdateStatus } from './status.ts'
import type { Updater } from './updater.ts'

interface BannerAnswersDeps {
  messages: MessageEndpoint
  status: UpdateStatus
  ledger: Pick<Ledger, 'saveLedger'>
  updater: Pick<Updater, 'installNow' | 'tryAgain'>
  installBlocker: InstallGate['installBlocker']
  hideBanner(): void
  openDownloadPage(): Promise<void>
}

/** Registers the handlers for the banner's buttons. */
export function registerBannerAnswers(deps: BannerAnswersDeps): void {
  const { messages, status, updater, hideBanner } = deps

  // The order of the checks matters: a manual update goes to the download page whatever its phase
  // or failure.
  async function accept(): Promise<void> {
    const { manual, failure, version } = status.state
    if (manual) {
      await deps.openDownloadPage()
      hideBanner()
      return
    }
    if (failure === 'apply') {
      await updater.tryAgain()
      return
    }
    // After a failed install the download is still treated as usable, so the state goes back to
    // downloaded and falls through to the install.
    if (failure === 'install') status.setState({ phase: 'downloaded', failure: undefined })
    // Reads the state again, since the line above may have changed it. A second press during a
    // download ends here.
    if (status.state.phase !== 'downloaded') return
    const blocker = await deps.installBlocker({ click: true })
    if (!blocker) {
      updater.installNow('banner')
      return
    }
    // The banner stays open, and nothing is installed by this call.
    status.setState({ installQueued: true })
    track('update_install_deferred', { blocker, to_version: version })
  }

  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:update:accept', { callers: ['update'] }, accept)
  registerDomainOp(messages, IPC_DOMAIN.settings, 'jarn:update:dismiss', { callers: ['update'] }, () => {
    status.dismissed = true
    status.bannerPending = false
    deps.ledger.saveLedger({ dismissedVersion: status.state.version })
    hideBanner()
  })
}
