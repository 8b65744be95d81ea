/*
 * Shows a time of day on a button and changes it on drums in a popover. The time travels as a
 * 24-hour string, and is put into the user's own format only for the button. Each turn goes to the
 * reel's state and to the owner at once, so nothing waits for a confirmation and closing the
 * popover takes nothing back.
 */
import { useState } from 'react'
import { GlassDateReel } from '../../../ui/glass/controls/date-reel/glass-date-reel.tsx'
import { GlassPopoverContent } from '../../../ui/glass/popover/glass-popover-content.tsx'
import { GlassSwap } from '../../../ui/glass/surfaces/glass-swap.tsx'
import { Button } from '../../../ui/kit/controls/button.tsx'
import { Popover, PopoverTrigger } from '../../../ui/kit/popups/popover.tsx'
import { giveKeyboardTo } from '../../controls/keyboard.ts'
import { SettingsGlyph } from './icons.tsx'
import styles from './rows.module.css'

interface TimeSelectProps {
  label: string
  /** Such as "07:30". */
  value: string
  onChange(time: string): void
}

/**
 * The date only makes the string parseable. Without a zone it is read as local time, so "07:30"
 * stays half past seven in any time zone; US English shows it as "7:30 AM".
 */
const inWords = (time: string) =>
  new Date(`2000-01-01T${time}`).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })

/** The chosen time stands while the page still saves it. */
function TimeReel({ label, value, onChange }: TimeSelectProps) {
  // Read once, when the reel mounts: a later `value` from the owner does not move drums that are
  // already shown.
  const [time, setTime] = useState(value)
  return (
    <GlassDateReel
      aria-label={label}
      mode="time"
      minuteStep={5}
      intro={false}
      value={time}
      onValueChange={(next) => {
        // An empty value is dropped, so the last time stands and the owner never gets an empty
        // string.
        if (!next) return
        setTime(next)
        onChange(next)
      }}
      onPointerUp={() => giveKeyboardTo(document.activeElement as HTMLElement)}
    />
  )
}

/** A button that shows a time of day, and opens drums to change it. */
export const TimeSelect = (props: TimeSelectProps) => (
  <Popover>
    <PopoverTrigger
      render={<Button small className={styles.select} />}
      aria-label={`${props.label}: ${inWords(props.value)}`}
    >
      <GlassSwap>{inWords(props.value)}</GlassSwap>
      <SettingsGlyph name="chevrons-up-down" />
    </PopoverTrigger>
    <GlassPopoverContent over="center" aria-label={props.label} className={styles.time}>
      <TimeReel {...props} />
    </GlassPopoverContent>
  </Popover>
)
