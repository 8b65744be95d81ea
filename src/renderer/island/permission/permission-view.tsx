/*
 * Turns a permission payload into a sheet. A lone microphone request gets a short form with one
 * button, and everything else becomes a list of grants with a recheck in the footer. The grants
 * open the system's settings, prompt for the microphone, turn on page scripting or relaunch Jarn.
 * The outcome of a recheck feeds back into the sheet: it colours the footer line and can bring up
 * the restart grant while permissions are still missing.
 */
import { useState } from 'react'
import type {
  MissingPermission,
  PermissionCardPayload,
  PermissionPane,
} from '../../../shared/ipc/permissions.ts'
import { localizeMachineCopy } from '../../../shared/island/platform-wording.ts'
import { RENDERER_PLATFORM } from '../../shared/platform-wording.ts'
import { Button } from '../../ui/kit/controls/button.tsx'
import { JarnGlyph } from '../character/slot.tsx'
import { Card } from '../controls/card.tsx'
import text from '../controls/text.module.css'
import styles from './permission.module.css'
import { PermissionGrant } from './permission-grant.tsx'
import { permissionRecheck, type RecheckFeedback } from './recheck.ts'
import { pageScriptsHelp, pageScriptsStateLine, reachOf, relaunchCopy, SCREEN_PRIVACY } from './wording.ts'

/**
 * Maps the status of a recheck to the tone of the footer line. It needs an entry for each status
 * of RecheckFeedback.
 */
const TONES = { granted: 'good', waiting: 'warn', error: 'danger' }

const actionLabelOf = ({ action }: MissingPermission) => (action === 'prompt' ? 'Allow' : 'Open Settings')

const localized = (line: string) => localizeMachineCopy(line, RENDERER_PLATFORM)

/**
 * Keeps its own progress and result. The parent keys it by app, so another browser starts with a
 * fresh state.
 */
function PageScriptsGrant({ app }: { app: string }) {
  const [busy, setBusy] = useState(false)
  const [state, setState] = useState<string>()

  async function turnOnPageJs(): Promise<void> {
    // The button stays clickable while it says “Turning on…”, so this drops a second click.
    if (busy) return
    setBusy(true)
    // A failed call becomes undefined instead of a rejection, so the lines below still run and
    // busy is cleared.
    const reply = await window.jarnBrowserPage.enable(app).catch(() => undefined)
    // A failed call, or a reply that does not list this app, counts as unknown, for which the
    // state line says that Jarn could not tell.
    setState(reply?.browsers.find((browser) => browser.app === app)?.state ?? 'unknown')
    setBusy(false)
  }

  return (
    <PermissionGrant
      capability={`Scripts in ${app}`}
      tag="optional"
      requester="Jarn"
      reach={['Jarn reads and clicks web pages more precisely', pageScriptsHelp(app)]}
      actionLabel={busy ? 'Turning on…' : 'Turn on'}
      onAction={() => void turnOnPageJs()}
    >
      <p role="status" className={text.note} data-tone={state === 'on' ? 'good' : 'warn'}>
        {state && pageScriptsStateLine(state, app)}
      </p>
    </PermissionGrant>
  )
}

/** A check belongs to the permissions that it was started for: when those change, its result is dropped. */
function useRecheck(missing: MissingPermission[]) {
  // Names the set of permissions by value, such as “screen,mic”. The array itself may be a new one
  // with each payload and would not do for a comparison.
  const subject = missing.map(({ id }) => id).join()
  const [last, setLast] = useState<{ subject: string; feedback?: RecheckFeedback }>()
  // Results are filtered on reading. If the microphone is granted during a check of “screen,mic”,
  // the subject becomes “screen”, this turns undefined, and a new check can start at once.
  const current = last?.subject === subject ? last : undefined
  // A check without feedback is still running. This ends for every check, because
  // permissionRecheck settles even when the call hangs or fails.
  const checking = current !== undefined && !current.feedback

  async function recheck(): Promise<void> {
    if (checking) return
    // The object serves as the identity of this check. Two checks of the same permissions have
    // equal subjects but are different objects.
    const started = { subject }
    setLast(started)
    const feedback = await permissionRecheck(window.jarnIsland.recheckPermissions, missing)
    // Only the check that was started last may store its feedback. A slower, earlier one finds
    // another object here and leaves the state as it is.
    setLast((latest) => (latest === started ? { subject, feedback } : latest))
  }
  return { checking, feedback: current?.feedback, recheck }
}

interface PermissionViewProps {
  card: PermissionCardPayload
  addNotice(line: string): void
  onClose(): void
  onSize(height: number): void
}

export function PermissionView({ card, addNotice, onClose, onSize }: PermissionViewProps) {
  const { missing, automation, reason, relaunch, relaunchFor, pageJs } = card
  const { jarnIsland, jarnOnboarding } = window
  const { checking, feedback, recheck } = useRecheck(missing)
  const restart = relaunchCopy(relaunchFor)
  // Sooner it would only end the ask that waits for the permission.
  const offersRestart = relaunch && (missing.length === 0 || feedback?.status === 'waiting')

  async function openSettings(pane: PermissionPane): Promise<void> {
    const { ok } = await jarnIsland.openPermission(pane)
    // Opening the settings can fail, and then the user is told in words where to look.
    if (!ok) addNotice('Look for Privacy & Security in your system’s settings.')
  }

  // Everything but the settings action goes through the microphone prompt. The recheck comes after
  // the answer, so that it reads the new state.
  async function allow({ id, action }: MissingPermission): Promise<void> {
    if (action === 'settings') return openSettings(id)
    await jarnOnboarding.requestMic()
    await jarnIsland.recheckPermissions()
  }

  // The short form applies only when the microphone is all there is to ask. With automation or
  // page scripts on offer as well, the full list is needed. The return comes after the hooks,
  // which must run in every render.
  const [first] = missing
  // Shown the moment that the user wants to speak.
  if (first?.id === 'mic' && missing.length === 1 && !automation && !pageJs) {
    return (
      <Card variant="sheet" title="Microphone" glyph={<JarnGlyph />} onClose={onClose} onSize={onSize}>
        <p className={styles.reason}>{reason || 'Jarn needs your microphone to hear you.'}</p>
        <Button tone="ink" onClick={() => void allow(first)}>
          {actionLabelOf(first)}
        </Button>
      </Card>
    )
  }

  // There is something to check again only while a permission is missing. Otherwise this is false
  // and the footer stays empty.
  const footer = missing.length > 0 && (
    <>
      <p
        role="status"
        className={`${text.note} ${styles.feedback}`}
        data-tone={feedback && TONES[feedback.status]}
      >
        {feedback && localized(feedback.message)}
      </p>
      <Button className={styles.recheck} aria-disabled={checking} onClick={() => void recheck()}>
        {checking ? 'Checking…' : 'Recheck'}
      </Button>
    </>
  )

  return (
    <Card
      variant="sheet"
      title={missing.length > 0 || relaunch ? 'Jarn needs your permission' : 'Jarn could be more precise'}
      glyph={<JarnGlyph />}
      footer={footer}
      onClose={onClose}
      onSize={onSize}
    >
      {reason && <p className={styles.reason}>{reason}</p>}
      {missing.map((permission) => (
        <PermissionGrant
          key={permission.id}
          capability={permission.name}
          requester="Jarn"
          reach={reachOf(permission.why, permission.id).map(localized)}
          actionLabel={actionLabelOf(permission)}
          onAction={() => void allow(permission)}
        >
          {permission.id === 'screen' && (
            <details className={styles.privacy}>
              <summary>{SCREEN_PRIVACY.link}</summary>
              <p className={text.note}>{SCREEN_PRIVACY.note}</p>
            </details>
          )}
        </PermissionGrant>
      ))}
      {automation && (
        <PermissionGrant
          capability="Automation"
          tag="optional"
          requester="Jarn"
          reach={['Jarn works in other apps without the mouse']}
          actionLabel="Open Settings"
          quiet={missing.length > 0}
          onAction={() => void openSettings('automation')}
        />
      )}
      {offersRestart && (
        <PermissionGrant
          capability={restart.title}
          requester="Jarn"
          reach={[localized(restart.reach)]}
          actionLabel={restart.action}
          quiet={missing.length > 0}
          onAction={() => void jarnIsland.relaunchForPermission()}
        />
      )}
      {pageJs && <PageScriptsGrant key={pageJs.app} app={pageJs.app} />}
    </Card>
  )
}
