/*
 * Fetches a preview of a problem report, lets the user tick what goes along, and submits the ids
 * of those items with the typed texts. The preview stays as it came: ticks are kept apart in
 * changed, and isIncluded joins the two for the checkboxes and for send alike. The outcome goes
 * into result, which decides the failure line and the label of the button, and locks the button
 * after a success.
 */
import { useRef, useState } from 'react'
import type { DiagReportPreview, DiagReportResult } from '../../../../../shared/ipc/diagnostics.ts'
import { Checkbox } from '../../../../ui/kit/choices/checkbox.tsx'
import { Button } from '../../../../ui/kit/controls/button.tsx'
import { Input } from '../../../../ui/kit/forms/input.tsx'
import text from '../../../controls/text.module.css'
import { PageHead } from '../../rows/page-head.tsx'
import { ProfileSection } from '../../rows/section.tsx'
import { useFetched } from '../../rows/use-fetched.ts'
import { dashToaster } from '../../toaster.ts'
import profile from '../profile.module.css'
import styles from './report.module.css'
import { groupContents, reportFailureLine, USER_SAID_ID } from './report-contents.ts'

/**
 * Fits a sentence into a list after a colon: “Saved passwords” becomes “saved passwords”.
 */
const uncapitalised = (sentence: string) => sentence.charAt(0).toLowerCase() + sentence.slice(1)

/**
 * The empty list of locales stands for the default locale, which decides between 12 and 24 hours.
 */
const timeOf = (at: string) => new Date(at).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })

/** Shows all that a problem report would carry, each item with a tick, and sends it. */
export function ReportProblemPage({ onBack }: { onBack(): void }) {
  const { value: preview, isLoading } = useFetched<DiagReportPreview | null>(
    window.jarn.prepareDiagReport,
    null,
  )
  const [note, setNote] = useState('')
  const [said, setSaid] = useState('')
  /** The items that the user has ticked or unticked. The others are as prepared. */
  const [changed, setChanged] = useState<Record<string, boolean>>({})
  const [result, setResult] = useState<DiagReportResult | null>(null)
  // A ref, because a second click can come before the next render, and a state would still hold
  // the old value in that handler.
  const isSending = useRef(false)
  // Without a preview there are no items to tick, but the note can be typed all the same.
  const contents = preview?.contents ?? []
  // An item that was unticked has false in changed, and ?? lets that win over a defaultOn of true.
  // With || the item would be sent after all.
  const isIncluded = ({ id, defaultOn }: { id: string; defaultOn: boolean }) => changed[id] ?? defaultOn

  async function send(): Promise<void> {
    if (isSending.current) return
    isSending.current = true
    // Takes away the failure line of the last try while this one runs.
    setResult(null)
    // The correction has no checkbox, so changed never holds it and its defaultOn decides whether
    // its id goes along.
    const include = contents.filter(isIncluded).map(({ id }) => id)
    // A rejected call becomes a failed result. Otherwise the lines below would be skipped, the ref
    // would stay set, and no further try could start.
    const reply = await window.jarn
      .submitDiagReport({ note: note.trim(), userSaidInstead: said.trim(), include })
      .catch((): DiagReportResult => ({ ok: false, events: 0, bytes: 0, error: 'network' }))
    // Released after a failure too, so the user can try again. After a success it is the disabled
    // button that stops another send.
    isSending.current = false
    setResult(reply)
    if (reply.ok)
      dashToaster.success(
        reply.saved ? 'Report saved. Send the file to whoever gave you Jarn.' : 'Report sent.',
      )
  }

  return (
    <div className={profile.page}>
      <PageHead title="Report a problem" backTo="Profile" onBack={onBack} />
      <ProfileSection title="What went wrong?">
        <div className={styles.fields}>
          <Input
            autoFocus
            className={styles.note}
            render={<textarea rows={3} />}
            aria-label="What went wrong?"
            placeholder="What you expected, and what happened"
            value={note}
            onValueChange={setNote}
          />
          {contents.some(({ id }) => id === USER_SAID_ID) && (
            <Input
              aria-label="What you meant instead"
              placeholder="If Jarn misheard you: what you meant"
              value={said}
              onValueChange={setSaid}
            />
          )}
        </div>
      </ProfileSection>
      {groupContents(contents).map(({ askId, at, items }) => (
        <ProfileSection key={`${askId} ${at}`} title={`Your ask at ${timeOf(at)}`}>
          {items.map((item) => (
            <label key={item.id} className={styles.item}>
              <Checkbox
                checked={isIncluded(item)}
                onCheckedChange={(checked) => setChanged({ ...changed, [item.id]: checked })}
              />
              <span>{item.label}</span>
              {item.thumbnail && <img src={item.thumbnail} alt="" />}
            </label>
          ))}
        </ProfileSection>
      ))}
      {preview && (
        <div className={styles.rest}>
          <p className={text.note}>{preview.summary}</p>
          <p className={text.note}>Never sent: {preview.excluded.map(uncapitalised).join('; ')}.</p>
        </div>
      )}
      <div className={styles.send}>
        <p className={text.note} data-tone="danger" role="status">
          {result && !result.ok && reportFailureLine(result)}
        </p>
        <Button tone="ink" disabled={isLoading || result?.ok} onClick={send}>
          {result?.ok ? (result.saved ? 'Saved' : 'Sent') : 'Send report'}
        </Button>
      </div>
    </div>
  )
}
