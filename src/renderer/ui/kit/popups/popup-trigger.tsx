import { Button, type ButtonProps } from '../controls/button.tsx'
import { TriggerShortcut } from '../controls/shortcut.tsx'
import { Connected } from '../framework/connected.tsx'
import { usePart } from '../framework/use-part.tsx'
import type { AnyPrimitive } from '../framework/use-primitive.tsx'
import type { PopupController } from './popup-state.ts'

export interface PopupTriggerProps extends ButtonProps {
  /** What the content gets for this trigger, where several share one popup. */
  payload?: unknown
  /** Opens and closes the popup, such as "mod+k". A `Shortcut` inside the trigger shows it. */
  shortcut?: string
  /** The controller of a popup that stands elsewhere. */
  controller?: PopupController
}

const TriggerPart = ({ primitive, ...props }: PopupTriggerProps & { primitive: AnyPrimitive }) =>
  usePart(primitive, 'trigger', { render: <Button />, ...props }, 'button')

/** The button that opens a popup. While there is no popup for it, it does nothing. */
export function PopupTrigger({
  primitive,
  controller,
  ...props
}: PopupTriggerProps & { primitive: AnyPrimitive }) {
  const { payload: _, shortcut, ...buttonProps } = props
  return (
    <TriggerShortcut value={shortcut}>
      <Connected primitive={primitive} controller={controller} fallback={() => <Button {...buttonProps} />}>
        <TriggerPart primitive={primitive} {...props} />
      </Connected>
    </TriggerShortcut>
  )
}
