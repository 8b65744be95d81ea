/*
 * Renders a row of glass buttons, one for each choice, and tells the parent which was picked, how
 * tall the row is and whether the pointer is over it. The outer component decides whether a tray
 * exists and when it is replaced. The tray measures itself and passes one shared backdrop to its
 * chips.
 */
import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { classNames } from '../../shared/class-names.ts'
import { useAppIcon } from '../../shared/icons/app-icon.ts'
import { Picture } from '../../shared/icons/picture.tsx'
import type { BackdropImage } from '../../ui/glass/surfaces/backdrop-image.ts'
import { GlassLayer } from '../../ui/glass/surfaces/glass-layer.tsx'
import { INK_GLASS } from '../../ui/glass/surfaces/materials.ts'
import { Button, type ButtonProps } from '../../ui/kit/controls/button.tsx'
import text from '../controls/text.module.css'
import styles from './chips.module.css'
import { useBackdrop } from './use-backdrop.ts'

/**
 * Chips enter one after another: the third, at index 2, starts after 90 ms.
 */
const CHIP_STAGGER_MS = 45

interface GlassChipItem {
  /**
   * Identifies the chip: it is the React key, is compared with `selectedValue` and is handed to
   * `onSelect`, so it must be unique among the items. It also serves as the tooltip when there is
   * no `title`.
   */
  value: string
  label: string
  title?: string
  badge?: string
  /** Shows the icon of the app that the label names. */
  appIcon?: boolean
}

interface NotchGlassChipsProps {
  items: GlassChipItem[]
  selectedValue?: string
  disabled?: boolean
  /** A new value replays the entrance. */
  cycle?: string | number
  /**
   * An upper limit in pixels, 520 by default. The tray also never exceeds its container's width.
   */
  maxWidth?: number
  onSelect(value: string): void
  /** Receives the tray's height, and 0 when the tray goes. */
  onHeight?(height: number): void
  onHoverChange?(hovered: boolean): void
}

interface GlassChipButtonProps extends ButtonProps {
  item: GlassChipItem
  backdrop: BackdropImage | null
}

function GlassChipButton({ item, backdrop, ...button }: GlassChipButtonProps) {
  // The hook runs for each chip, as hooks must not be conditional. Undefined stands for a chip
  // that wants no icon.
  const icon = useAppIcon(item.appIcon ? item.label : undefined)
  return (
    <Button
      className={classNames('notch-glass-chip', styles.pill)}
      title={item.title ?? item.value}
      data-glass-host=""
      {...button}
    >
      <GlassLayer
        isPressable
        optics={button['aria-pressed'] ? INK_GLASS : undefined}
        backdropImage={backdrop}
      />
      {item.badge && <kbd>{item.badge}</kbd>}
      <Picture src={icon} size={16} />
      <span className={text.oneLine}>{item.label}</span>
    </Button>
  )
}

function Tray(props: NotchGlassChipsProps) {
  const { items, selectedValue, disabled, maxWidth = 520, onSelect, onHeight, onHoverChange } = props
  const tray = useRef<HTMLFieldSetElement>(null)
  const backdrop = useBackdrop()
  // Calls the latest `onHeight`, so the effect below can run once per tray. With the callback as a
  // dependency, each new function would report a false 0 in between.
  const emit = useEffectEvent((height: number) => onHeight?.(height))

  useLayoutEffect(() => {
    const element = tray.current!
    // A height of 0 is held back here, because the parent reads 0 as the tray being gone.
    const measure = () => element.offsetHeight > 0 && emit(element.offsetHeight)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    // Measured in the layout effect, so the parent learns the height before the browser paints.
    measure()
    return () => {
      observer.disconnect()
      emit(0)
    }
  }, [])

  return (
    <fieldset
      ref={tray}
      className={styles.tray}
      style={{ maxWidth: `min(100%, ${maxWidth}px)` }}
      aria-label="Choices"
      onPointerEnter={() => onHoverChange?.(true)}
      onPointerLeave={() => onHoverChange?.(false)}
    >
      {items.map((item, index) => (
        <GlassChipButton
          key={item.value}
          item={item}
          backdrop={backdrop}
          disabled={disabled}
          aria-pressed={item.value === selectedValue}
          style={{ animationDelay: `${index * CHIP_STAGGER_MS}ms` }}
          onClick={() => onSelect(item.value)}
        />
      ))}
    </fieldset>
  )
}

/** Chips that float on the desktop below a card. */
export function NotchGlassChips(props: NotchGlassChipsProps) {
  // A changed key mounts a new tray, which restarts the chips' animations. The old tray reports 0
  // first, then the new one its height. Without items no tray is rendered.
  return props.items.length > 0 && <Tray key={props.cycle} {...props} />
}
