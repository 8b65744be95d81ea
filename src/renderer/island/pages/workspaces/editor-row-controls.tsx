/*
 * Renders the three icon buttons of an editable list row: up, down and remove. They keep no state,
 * so each press goes to the owner through a callback, and the props of the next render decide
 * which buttons are off.
 */
import { XIcon } from '../../../shared/icons/glyphs.tsx'
import { IconButton } from '../../../ui/kit/controls/button.tsx'
import { isFurtherClick } from '../../../ui/kit/controls/rest-of-press.ts'
import { SettingsGlyph } from '../rows/icons.tsx'
import type { Direction } from './draft.ts'
import styles from './editor.module.css'

interface EditorRowControlsProps {
  /** Names the row for screen readers. */
  label: string
  /**
   * Switches Up off, as last does for Down; with both true, as for a lone row, only Remove stays
   * usable.
   */
  first: boolean
  last: boolean
  disabled: boolean
  /**
   * Gets -1 for up and 1 for down, a step from the row's present place.
   */
  onMove(dir: Direction): void
  onRemove(): void
}

export function EditorRowControls({
  label,
  first,
  last,
  disabled,
  onMove,
  onRemove,
}: EditorRowControlsProps) {
  return (
    <span className={styles.controls}>
      <IconButton
        small
        label={`Move ${label} up`}
        title="Up"
        disabled={disabled || first}
        onClick={() => onMove(-1)}
      >
        <SettingsGlyph name="chevron-up" />
      </IconButton>
      <IconButton
        small
        label={`Move ${label} down`}
        title="Down"
        disabled={disabled || last}
        onClick={() => onMove(1)}
      >
        <SettingsGlyph name="chevron-down" />
      </IconButton>
      <IconButton
        small
        label={`Remove ${label}`}
        title="Remove"
        disabled={disabled}
        // The second click of a double click finds the next row in this place.
        onClick={(event) => isFurtherClick(event) || onRemove()}
      >
        <XIcon width={9} height={9} />
      </IconButton>
    </span>
  )
}
