/*
 * Draws a row of pills, one for each suggestion, and reports the pressed one by its original text
 * even where `labelOf` shows another. The row hands the shared options down to each pill, which
 * splits its own label, looks up an icon if asked to and tells the caller when that icon changes.
 */
import { type ComponentProps, useEffect, useEffectEvent, useRef } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { Picture } from '../../shared/icons/picture.tsx'
import { Button, type ButtonProps } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './chips.module.css'

/**
 * Each pill enters this much after the one before it: the first at 0 ms, the third at 140 ms.
 */
const PILL_STAGGER_MS = 70

interface SuggestionsProps extends ComponentProps<'div'> {
  suggestions: string[]
  selectedSuggestion?: string
  /** A new value replays the entrance. */
  cycle?: string | number
  variant?: 'pills' | 'choices'
  lead?: string
  disabled?: boolean
  /** Each pill looks up the icon of the app that its label names. */
  appIcons?: boolean
  labelOf?(suggestion: string): string
  onSuggestion(suggestion: string): void
  onIconLoad?(): void
}

interface PillProps extends Pick<SuggestionsProps, 'lead' | 'appIcons' | 'onIconLoad'>, ButtonProps {
  label: string
}

/**
 * "2  Open mail" gives the key "2" and the words "Open mail". With a single space or a two-digit
 * number the pattern does not match, and the whole label becomes the words.
 */
function SuggestionPill({ label, lead, appIcons, onIconLoad, ...button }: PillProps) {
  // A numbered choice is its number, two spaces and its words.
  const [, number, words = label] = /^(\d) {2}(.*)$/s.exec(label) ?? []
  const icon = useAppIcon(appIcons ? words : undefined)
  // Keeps the icon of the first render, so that one which was there from the start is not reported
  // as loaded.
  const firstIcon = useRef(icon)
  // Calls the `onIconLoad` of the latest render, without making a new handler a reason to run the
  // effect again.
  const iconChanged = useEffectEvent(() => onIconLoad?.())
  useEffect(() => {
    if (icon !== firstIcon.current) iconChanged()
  }, [icon])

  return (
    <Button className={styles.pill} {...button}>
      {number && <kbd>{number}</kbd>} {lead && <span className={styles.lead}>{lead}</span>}
      <Picture src={icon} size={16} />
      <span className={text.oneLine}>{words}</span>
    </Button>
  )
}

/**
 * The suggestions serve as keys, so they must differ within one row.
 */
export function Suggestions(props: SuggestionsProps) {
  const { suggestions, selectedSuggestion, cycle, variant = 'pills', className, ...others } = props
  const { lead, disabled, appIcons, labelOf, onSuggestion, onIconLoad, ...row } = others
  return (
    <div key={cycle} className={classNames(styles.suggestions, className)} data-variant={variant} {...row}>
      {suggestions.map((suggestion, index) => (
        <SuggestionPill
          key={suggestion}
          label={labelOf?.(suggestion) ?? suggestion}
          title={suggestion}
          aria-pressed={suggestion === selectedSuggestion}
          style={{ animationDelay: `${index * PILL_STAGGER_MS}ms` }}
          onClick={() => onSuggestion(suggestion)}
          lead={lead}
          disabled={disabled}
          appIcons={appIcons}
          onIconLoad={onIconLoad}
        />
      ))}
    </div>
  )
}
