/*
 * Shows one service with its status, abilities, examples and controls. connectionDetail turns the
 * view into ready texts and rows, and ServicePanel leaves out the optional parts that the detail
 * lacks. Clicks that change the connection go to services, and the outcome comes back through new
 * view and state props. The busy value in state disables these controls while something runs, and
 * its exact text tells which button shows progress. The request for a coming service and the
 * dialog for disconnecting track their progress apart from that.
 */
import { type ReactNode, useState } from 'react'
import type { ServiceRequestResult } from '../../../shared/connectors/requests.ts'
import type { ConnectorView } from '../../../shared/connectors/views.ts'
import { ConnectorMark } from '../../shared/icons/marks/connector-mark.tsx'
import {
  GlassDialogClose,
  GlassDialogContent,
  GlassDialogFooter,
} from '../../ui/glass/surfaces/glass-dialog.tsx'
import { Button } from '../../ui/kit/controls/button.tsx'
import { Dialog, DialogDescription, DialogTitle, DialogTrigger } from '../../ui/kit/popups/dialog.tsx'
import { connectionDetail, type DisconnectRow, type ServiceDetail } from '../model/detail.ts'
import { keyField } from '../model/key-form.ts'
import { REQUEST_COPY } from '../model/request-copy.ts'
import type { Services, ServicesState } from '../services.ts'
import { PastedKey } from './key-form.tsx'
import styles from './panel.module.css'
import { Fault, PanelPage } from './side-panel.tsx'

interface ServicePanelProps {
  view: ConnectorView
  services: Services
  state: ServicesState
  /** Hands an example to Jarn, after connecting the service if that is needed. */
  tryAsk(ask: string, detail: ServiceDetail): void
  requestSoon(view: ConnectorView): Promise<ServiceRequestResult>
  close(): void
}

/**
 * Renders nothing for an empty list, not even the heading. Each item is also its React key, so a
 * list mustn't repeat one.
 */
const Abilities = ({ title, items }: { title: string; items: string[] }) =>
  items.length > 0 && (
    <section>
      <h3>{title}</h3>
      <ul>
        {items.map((item) => (
          <li key={item}>{item}</li>
        ))}
      </ul>
    </section>
  )

const Row = ({ title, copy, children }: { title: string; copy: string; children: ReactNode }) => (
  <section className={styles.row}>
    <h3>{title}</h3>
    <p>{copy}</p>
    <div className={styles.buttons}>{children}</div>
  </section>
)

/**
 * Goes from idle through busy to done or failed. Done is final and replaces the button with a
 * sentence; failed keeps the button for another try.
 */
function NotifyMe({ send }: { send(): Promise<ServiceRequestResult> }) {
  const [state, setState] = useState<'idle' | 'busy' | 'done' | 'failed'>('idle')
  async function notify(): Promise<void> {
    // The button isn't disabled while busy, so this check stops a later click from sending again.
    if (state === 'busy') return
    setState('busy')
    // A rejection turns into undefined, which counts as failed on the next line.
    const result = await send().catch(() => undefined)
    setState(result?.ok ? 'done' : 'failed')
  }
  if (state === 'done') return <p role="status">{REQUEST_COPY.notified}</p>
  return (
    <Button tone="ink" onClick={notify}>
      {state === 'failed' ? 'Try again' : REQUEST_COPY.notify}
    </Button>
  )
}

interface DisconnectProps {
  row: DisconnectRow
  note: string | undefined
  disabled: boolean
  disconnect(): Promise<unknown>
}

/**
 * Asks before it disconnects. The confirming button gets disconnect as its action, and waiting as
 * the text to announce in the meantime.
 */
function Disconnect({ row, note, disabled, disconnect }: DisconnectProps) {
  const { label, confirm, confirmLabel, waiting } = row
  // Splits the text after the last question mark that a space follows: "Disconnect Linear? Jarn
  // forgets it." gives "Disconnect Linear?" as the title and "Jarn forgets it." as the
  // description. The text has to be a single line with such a question mark, because otherwise
  // exec returns null and the destructuring throws.
  const [, question, effect] = /^(.*\?) (.*)$/.exec(confirm)!
  return (
    <Dialog alert>
      <DialogTrigger tone="plain" className={styles.disconnect} disabled={disabled}>
        {label}
      </DialogTrigger>
      <GlassDialogContent>
        <DialogTitle>{question}</DialogTitle>
        <DialogDescription>
          {effect} {note}
        </DialogDescription>
        <GlassDialogFooter>
          <GlassDialogClose>Cancel</GlassDialogClose>
          <GlassDialogClose tone="danger" pendingAnnouncement={waiting} action={disconnect}>
            {confirmLabel}
          </GlassDialogClose>
        </GlassDialogFooter>
      </GlassDialogContent>
    </Dialog>
  )
}

/** Everything about one service: what Jarn does there, and the controls that connect and limit it. */
export function ServicePanel({ view, services, state, tryAsk, requestSoon, close }: ServicePanelProps) {
  const { service } = view
  // The list holds just this view, so the lookup by its own service is expected to find it; the
  // assertion rests on that.
  const detail = connectionDetail([view], service)!
  const { name, icon, primary, changesSwitch, readChoice, changedTools, server, disconnect } = detail
  const { busy, error } = state
  // Any running action counts, even one for another service, since busy is a single value for all
  // of them.
  const disabled = busy !== undefined
  // The match is exact: for linear, busy is "linear" while it connects and "linear:changes" while
  // the switch for changes runs. The second disables the connect button but must not make it say
  // Waiting.
  const isConnecting = busy === service
  const keyForm = keyField(view)
  // Absent notes drop out here. The others are shown near the end of the page with their text as
  // the React key, so no two may be equal.
  const notes = [detail.alwaysOnNote, detail.grantNote, detail.keyStored].filter(Boolean)

  return (
    <PanelPage
      title={name}
      mark={<ConnectorMark icon={icon} name={name} />}
      subtitle={
        <p className={styles.status} data-state={detail.state}>
          {[detail.stateLabel, detail.account].filter(Boolean).join(' · ')}
        </p>
      }
    >
      {detail.blurb && <p>{detail.blurb}</p>}
      {server && (
        <p>
          {server.host && <span className={styles.host}>{server.host}</span>} {server.tools}
        </p>
      )}
      <Fault>{error?.service === service && error.text}</Fault>

      {detail.soon && (
        <>
          <p>{detail.soonNote}</p>
          <NotifyMe send={() => requestSoon(view)} />
        </>
      )}
      {detail.accessNote && <p>{detail.accessNote}</p>}
      {primary && (
        <div className={styles.buttons}>
          <Button
            tone="ink"
            focusableWhenDisabled
            disabled={disabled}
            onClick={() => void services.connect(service)}
          >
            {isConnecting ? 'Waiting' : primary.label}
          </Button>
          {isConnecting && <span role="status">{primary.waiting}</span>}
          {isConnecting && !view.local && (
            <Button tone="plain" onClick={() => services.cancelConnect(service)}>
              Cancel
            </Button>
          )}
        </div>
      )}
      {keyForm && (
        <PastedKey
          form={keyForm}
          isBusy={isConnecting}
          disabled={disabled}
          connect={(values) => void services.connectKey(view, values)}
        />
      )}

      {changedTools && (
        <Row title={changedTools.title} copy={changedTools.copy}>
          <Button disabled={disabled} onClick={() => void services.allowTools(service, changedTools.names)}>
            {changedTools.names.length === 1 ? 'Allow it' : 'Allow them'}
          </Button>
        </Row>
      )}
      {readChoice && (
        <Row title={readChoice.title} copy={readChoice.copy}>
          {readChoice.buttons.map(({ label, action }) => (
            <Button
              key={action}
              disabled={disabled}
              onClick={() => void services.readChoice(service, action)}
            >
              {label}
            </Button>
          ))}
        </Row>
      )}

      {(detail.reads.length > 0 || detail.changes.length > 0) && (
        <div className={styles.abilities}>
          <Abilities title="Jarn reads" items={detail.reads} />
          <Abilities title="Jarn can change" items={detail.changes} />
        </div>
      )}
      {detail.changesNote && (
        <div className={styles.changes}>
          <p className={styles.note}>{detail.changesNote}</p>
          {changesSwitch && (
            <Button
              focusableWhenDisabled
              disabled={disabled}
              onClick={() =>
                void services.setChanges(service, changesSwitch.connectionId, changesSwitch.enable)
              }
            >
              {busy === `${service}:changes` ? changesSwitch.waiting : changesSwitch.label}
            </Button>
          )}
        </div>
      )}
      {detail.tryAsks.length > 0 && (
        <section>
          <h3>Ask Jarn</h3>
          <ul className={styles.asks}>
            {detail.tryAsks.map((ask) => (
              <li key={ask}>
                <Button disabled={disabled} onClick={() => tryAsk(ask, detail)}>
                  {ask}
                </Button>
              </li>
            ))}
          </ul>
          {detail.tryHint && <p className={styles.note}>{detail.tryHint}</p>}
        </section>
      )}

      {notes.map((note) => (
        <p key={note} className={styles.note}>
          {note}
        </p>
      ))}
      {disconnect && (
        <Disconnect
          row={disconnect}
          note={detail.keyDelete}
          disabled={disabled}
          disconnect={async () => {
            // Has to finish before the check below, which asks whether the service is still
            // listed. The wait also keeps the promise given to the dialog's button pending until
            // then.
            await services.disconnect(service, disconnect)
            // Reads the views afresh through get, since the state prop in this closure dates from
            // before the wait. A service that is gone from the list has no page left, so the panel
            // closes; one that is still listed keeps its panel open.
            if (!services.get().views?.some((each) => each.service === service)) close()
          }}
        />
      )}
    </PanelPage>
  )
}
