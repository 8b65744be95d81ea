import { type ComponentPropsWithRef, isValidElement, type MouseEvent, use } from 'react'
import { classNames, withClass } from '../class-names.ts'
import type { Rendered } from '../framework/props.ts'
import { usePart } from '../framework/use-part.tsx'
import { usePrimitive } from '../framework/use-primitive.tsx'
import { Tooltip, TooltipGroupContext } from '../popups/tooltip.tsx'
import styles from './button.module.css'
import { buttonPrimitive } from './button-primitive.ts'
import { isFurtherClick } from './rest-of-press.ts'
import type { ActionDetails } from './run-action.ts'

interface ButtonState {
  disabled: boolean
  pending: boolean
  error: unknown
}

export interface BareButtonProps
  extends Omit<ComponentPropsWithRef<'button'>, keyof Rendered<unknown> | 'onClick'>,
    Rendered<ButtonState> {
  /** Keeps a disabled button in the tab order, so that people can find it and read why. */
  focusableWhenDisabled?: boolean
  /** What screen readers say when the action takes long. */
  pendingAnnouncement?: string
  debug?: boolean
  /** While a returned promise is pending, the button takes no more clicks. If it rejects, the button shows the error. */
  onClick?(event: MouseEvent<HTMLButtonElement>, details: ActionDetails): unknown
}

function elementKind(render: BareButtonProps['render']) {
  if (!render) return 'button'
  if (!isValidElement(render) || typeof render.type !== 'string') return 'unknown'
  return render.type === 'button' ? 'button' : 'other'
}

/** A button without a look, for controls that bring their own. */
export function BareButton({
  className,
  disabled,
  focusableWhenDisabled,
  type = 'button',
  pendingAnnouncement,
  debug,
  onClick,
  tabIndex,
  ...props
}: BareButtonProps) {
  const handle = usePrimitive(buttonPrimitive, { disabled, pendingAnnouncement, debug })
  const press = (event: MouseEvent<HTMLButtonElement>) => {
    // React also passes on the clicks in popups that are rendered from inside the button.
    if (!event.currentTarget.contains(event.target as Node)) return
    // A double click would close again what its first click has opened.
    if (props['aria-expanded'] !== undefined && isFurtherClick(event)) return
    handle.api.press(event.nativeEvent, (details) => onClick?.(event, details))
    if (event.nativeEvent.defaultPrevented) event.preventDefault()
  }
  const element = elementKind(props.render)
  return usePart(
    handle,
    'root',
    {
      element,
      type,
      focusableWhenDisabled,
      tabIndex,
      onClick: press,
      className: withClass(styles.bare, className),
      ...props,
    },
    'button',
  )
}

export interface ButtonProps extends BareButtonProps {
  /** "ink" marks the main action, "danger" one that deletes, and "plain" has no background until it is hovered. */
  tone?: 'ink' | 'quiet' | 'plain' | 'danger'
  small?: boolean
}

export function Button({ tone = 'quiet', small, className, ...props }: ButtonProps) {
  const own = classNames(styles.button, styles[tone], small && styles.small)
  return <BareButton className={withClass(own, className)} {...props} />
}

/** A round button that holds one icon. `label` is its accessible name and, without a `title`, its tooltip. */
export function IconButton({
  label,
  title,
  tone = 'plain',
  className,
  ...props
}: ButtonProps & { label: string }) {
  const hasTooltip = use(TooltipGroupContext) !== undefined
  const button = (
    <Button
      tone={tone}
      className={withClass(styles.round, className)}
      aria-label={label}
      title={hasTooltip ? undefined : (title ?? label)}
      {...props}
    />
  )
  if (!hasTooltip) return button
  return (
    <Tooltip text={title ?? label} isName={title === undefined}>
      {button}
    </Tooltip>
  )
}
