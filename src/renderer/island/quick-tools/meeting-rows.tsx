/*
 * Lists upcoming meetings, each with buttons to prepare a brief, join or dismiss. The list is
 * fetched once, replaced by pushed updates and read again at an interval while it has entries.
 * Each row keeps its own note and busy state and does not remove itself: it goes when a new list
 * comes without it.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { HeadsUp } from '../../../shared/daily/meetings.ts'
import { XIcon } from '../../shared/icons/glyphs.tsx'
import { Button, IconButton } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import { useFetched } from '../pages/rows/use-fetched.ts'
import { peopleWords, startWords } from './meeting-words.ts'
import styles from './quick-tools.module.css'

const READ_AGAIN_MS = 30_000

interface Answer {
  ok: boolean
  error?: string
}

/** A reason code such as "invalid-url" tells the user nothing. */
const isSentence = (text = ''): boolean => /^\p{Lu}.*[.!?]$/su.test(text)

function MeetingRow({ headsUp }: { headsUp: HeadsUp }) {
  const { key, title, startsAt, joinUrl, attendees = [] } = headsUp
  const now = Date.now()
  const [note, setNote] = useState('')
  const [isBusy, setIsBusy] = useState(false)

  // Runs one action of the row. The old note goes first, so a message from an earlier press is not
  // taken for the new outcome. Both buttons share isBusy, so brief and join cannot overlap, while
  // Dismiss stays usable.
  async function run(act: () => Promise<Answer>, failure: string, success = ''): Promise<void> {
    setNote('')
    setIsBusy(true)
    // A rejected call becomes an answer without an error text. The lines below therefore still
    // run, and the buttons are enabled again.
    const { ok, error }: Answer = await act().catch(() => ({ ok: false }))
    setIsBusy(false)
    // "invalid-url" has no capital and no end mark, so the failure text is shown instead. "No link
    // was found." would be shown as it is.
    setNote(ok ? success : isSentence(error) ? error! : failure)
  }

  const when = `${startWords(startsAt, now)}${peopleWords(attendees)}`
  return (
    <section className={styles.live} aria-label={`Upcoming meeting: ${title}`}>
      <div className={styles.meeting}>
        <strong className={text.oneLine} title={title}>
          {title}
        </strong>
        <span className={text.oneLine} title={when}>
          {when}
        </span>
        <span role="status">{note}</span>
      </div>
      <Button
        small
        disabled={isBusy}
        focusableWhenDisabled
        onClick={() =>
          run(() => window.jarnDaily.prepMeetingBrief(headsUp), 'Could not prepare brief.', 'Brief started')
        }
      >
        Prep brief
      </Button>
      {joinUrl && (
        <Button
          small
          tone="ink"
          disabled={isBusy}
          focusableWhenDisabled
          onClick={() =>
            run(() => window.jarnDaily.joinMeeting(joinUrl, key), 'Could not open meeting link.')
          }
        >
          Join
        </Button>
      )}
      <IconButton
        label={`Dismiss ${title}`}
        title="Dismiss"
        onClick={() => window.jarnDaily.dismissHeadsUp(key).catch(() => {})}
      >
        <XIcon />
      </IconButton>
    </section>
  )
}

/** The meetings that start soon. A row goes once the meeting is joined or dismissed. */
export function MeetingRows() {
  const { value: headsUps, set, reload } = useFetched<HeadsUp[]>(window.jarnDaily.listHeadsUps, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `set` only replaces the value
  useEffect(() => window.jarnDaily.onHeadsUp(set), [])
  // The effect event calls the latest reload, so the interval need not restart when reload
  // changes.
  const readAgain = useEffectEvent(reload)
  const hasMeetings = headsUps.length > 0
  // A meeting that is long under way leaves the list without an event. Each read also redraws the rows.
  useEffect(() => {
    // An empty list needs no interval. The effect depends on the boolean, so going from two
    // meetings to one keeps the interval running.
    if (!hasMeetings) return
    const timer = setInterval(() => readAgain(), READ_AGAIN_MS)
    return () => clearInterval(timer)
  }, [hasMeetings])
  // The key ties note and busy state to the meeting, also when the order changes.
  return headsUps.map((headsUp) => <MeetingRow key={headsUp.key} headsUp={headsUp} />)
}
