/*
 * Renders the permissions that Jarn lacks as a card, with one way out for each. The card is driven
 * by its payload: the list, the title and the footer buttons all follow from which fields are set.
 * Requests go out through the bridge, and their results are not read here apart from whether the
 * settings could be opened. The only local state belongs to the recheck button.
 */
import { useState } from 'react'
import type {
  MissingPermission,
  PermissionCardPayload,
  PermissionPane,
} from '../../shared/ipc/permissions.ts'

interface PermissionCardProps {
  card: PermissionCardPayload
  jarnIsland: Window['jarnIsland']
  /** Lets the system ask for the microphone. */
  requestMic(): Promise<unknown>
  /**
   * Shows a line outside the card, for messages that have to outlast it.
   */
  addNotice(line: string): void
}

/**
 * A missing permission outranks a pending relaunch. The last title is left for cards that only
 * offer extras, such as automation or page scripts.
 */
function titleOf({ missing, relaunch }: PermissionCardPayload): string {
  if (missing.length > 0) return 'Jarn needs your permission'
  return relaunch ? 'Reopen Jarn to finish' : 'Jarn could be more precise'
}

function pageScriptsHelp(app: string): string {
  return app === 'Safari'
    ? 'In Safari’s settings, under Developer, turn on “Allow JavaScript from Apple Events”.'
    : `In ${app}’s menu bar, choose View, Developer, “Allow JavaScript from Apple Events”.`
}

/** What the system does not let Jarn do yet, why that matters, and the ways out. */
export function PermissionCard({ card, jarnIsland, requestMic, addNotice }: PermissionCardProps) {
  const { missing, automation, reason, relaunch, pageJs } = card
  const [checking, setChecking] = useState(false)
  const [unchanged, setUnchanged] = useState(false)

  /** The user does it in the browser, and comes back to say so. */
  const offersNothing = missing.length === 0 && !automation && !relaunch

  async function openSettings(pane: PermissionPane): Promise<void> {
    const { ok } = await jarnIsland.openPermission(pane)
    // The card leaves while the user is away, so it can't say this itself.
    if (!ok) addNotice('Look for Privacy & Security in your system’s settings.')
  }

  // With the settings action it ends once the settings were asked for, because the user still has
  // to flip the switch there. Any other action goes through the microphone prompt, and the recheck
  // has to wait for that answer to see the new state.
  async function allow({ id, action }: MissingPermission): Promise<void> {
    if (action === 'settings') return openSettings(id)
    await requestMic()
    await jarnIsland.recheckPermissions()
  }

  async function recheck(): Promise<void> {
    // The button is only marked with aria-disabled, which keeps it focusable but does not stop
    // clicks, so a second check is turned away here.
    if (checking) return
    setChecking(true)
    // Clears the result of the previous check, so that it can't be taken for the result of this
    // one.
    setUnchanged(false)
    try {
      await jarnIsland.recheckPermissions()
    } finally {
      // Runs after a rejected check too, as the button would otherwise say “Checking” and refuse
      // clicks for good.
      setChecking(false)
      // Set after any check, whatever it found. The button is only rendered while something is
      // missing, so “Still off” does not appear once everything is granted.
      setUnchanged(true)
    }
  }

  return (
    <section className="card" aria-label="Permissions">
      <h1>{titleOf(card)}</h1>
      {reason && <p className="reason">{reason}</p>}

      {(missing.length > 0 || automation || pageJs) && (
        <ul>
          {missing.map((permission) => (
            <li key={permission.id}>
              <h2>{permission.name}</h2>
              <p>{permission.why}</p>
              <button type="button" className="main" onClick={() => allow(permission)}>
                {permission.action === 'prompt' ? 'Allow' : 'Open Settings'}
              </button>
            </li>
          ))}
          {automation && (
            <li>
              <h2>Automation</h2>
              <p>Jarn uses it to work in other apps without the mouse.</p>
              <button type="button" className="main" onClick={() => openSettings('automation')}>
                Open Settings
              </button>
            </li>
          )}
          {pageJs && (
            <li>
              <h2>Scripts in {pageJs.app}</h2>
              <p>{pageScriptsHelp(pageJs.app)}</p>
            </li>
          )}
        </ul>
      )}

      <footer>
        <button type="button" onClick={() => jarnIsland.dismissPermission()}>
          {offersNothing ? 'Done' : 'Not now'}
        </button>
        {missing.length > 0 && (
          <button type="button" aria-disabled={checking} onClick={recheck}>
            {checking ? 'Checking' : unchanged ? 'Still off. Recheck' : 'Recheck'}
          </button>
        )}
        {relaunch && (
          <button
            type="button"
            className={missing.length > 0 ? undefined : 'main'}
            onClick={() => jarnIsland.relaunchForPermission()}
          >
            Quit and reopen
          </button>
        )}
      </footer>
    </section>
  )
}
