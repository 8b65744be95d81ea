import { Keyboard, Mic, Monitor, MousePointer2 } from 'lucide-react'
import { useState } from 'react'
import type { PermissionGrants } from '../../../shared/ipc/permissions.ts'
import { withoutWaiting } from '../../shared/bridge/without-waiting.ts'
import { IS_WIN } from '../../shared/platform-wording.ts'
import { BareButton, Button } from '../../ui/kit/controls/button.tsx'
import styles from './permissions-step.module.css'

const ROWS = [
  { id: 'mic', name: 'Microphone', Icon: Mic },
  { id: 'screen', name: 'Screen Recording', Icon: Monitor },
  { id: 'ax', name: 'Accessibility', Icon: MousePointer2 },
  { id: 'input', name: 'Input Monitoring', Icon: Keyboard },
] as const
type RowId = (typeof ROWS)[number]['id']

const SETTINGS = IS_WIN ? 'Settings' : 'System Settings'

const openPane = (id: RowId) => withoutWaiting(() => window.jarnOnboarding.openPane(id))

/** Raises the system's prompt. The answer shows in the next reading of the permissions. */
async function ask(id: RowId): Promise<void> {
  const { requestMic, requestScreen, requestAx, requestInput } = window.jarnOnboarding
  if (id === 'mic') await requestMic()
  else if (id === 'screen') await requestScreen()
  else if (id === 'ax') await requestAx()
  else if (!(await requestInput()).available) openPane('input')
}

const isBlocked = (id: RowId, grants: PermissionGrants) => id === 'mic' && grants.micStatus === 'restricted'

/** The permission that is next, if any is left to grant. */
export const nextPermission = (grants: PermissionGrants): RowId | undefined =>
  ROWS.find(({ id }) => !grants[id] && !isBlocked(id, grants))?.id

interface RowStateProps {
  id: RowId
  grants: PermissionGrants
  isActive: boolean
  wasAsked: boolean
  onAsk(): void
  onTurnTo(): void
}

function RowState({ id, grants, isActive, wasAsked, onAsk, onTurnTo }: RowStateProps) {
  if (grants[id]) return <span className={styles.granted}>Granted ✓</span>
  if (isBlocked(id, grants)) return <span>Not available</span>
  if (!isActive)
    return (
      <BareButton className={styles.link} onClick={onTurnTo}>
        Next up
      </BareButton>
    )
  // Only the microphone's status tells a refusal from a prompt that is still to come.
  if (id === 'mic' && grants.micStatus === 'denied')
    return (
      <Button tone="ink" onClick={() => openPane(id)}>
        Open Settings
      </Button>
    )
  return (
    <Button tone="ink" onClick={onAsk}>
      {wasAsked ? 'Try again' : 'Allow'}
    </Button>
  )
}

function hintOf(id: RowId, grants: PermissionGrants, isActive: boolean, wasAsked: boolean) {
  if (grants[id])
    return id === 'screen' && grants.screenNeedsRelaunch ? 'Works once Jarn has started again.' : undefined
  if (isBlocked(id, grants)) return 'Blocked by a policy on this computer. Setup can continue.'
  if (!isActive || !wasAsked) return undefined
  const text =
    id === 'mic' && grants.micStatus === 'denied'
      ? `Turn it on in ${SETTINGS}`
      : `No prompt? Open ${SETTINGS}`
  return (
    <BareButton className={styles.link} onClick={() => openPane(id)}>
      {text}
    </BareButton>
  )
}

/** The permissions, one after the other. The user can turn to another one. */
export function PermissionsStep({ grants }: { grants: PermissionGrants | null }) {
  const [asked, setAsked] = useState<readonly RowId[]>([])
  const [turnedTo, setTurnedTo] = useState<RowId>()
  const next = grants ? nextPermission(grants) : undefined
  const active = grants && turnedTo && !grants[turnedTo] ? turnedTo : next

  function grant(id: RowId): void {
    setAsked((before) => [...before, id])
    withoutWaiting(() => ask(id))
  }
  return (
    <section className={styles.permissions}>
      <h1>Let Jarn help</h1>
      <p>Jarn sees and clicks only when you ask for something. You can change this later.</p>
      <ul>
        {ROWS.map(({ id, name, Icon }) => {
          const isActive = id === active
          const wasAsked = asked.includes(id)
          const hint = grants && hintOf(id, grants, isActive, wasAsked)
          return (
            <li key={id} data-active={isActive || undefined}>
              <Icon size={19} strokeWidth={1.9} aria-hidden="true" />
              <div>
                <h2>{name}</h2>
                {hint && <small>{hint}</small>}
              </div>
              {grants && (
                <RowState
                  id={id}
                  grants={grants}
                  isActive={isActive}
                  wasAsked={wasAsked}
                  onAsk={() => grant(id)}
                  onTurnTo={() => setTurnedTo(id)}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
