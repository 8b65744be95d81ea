/*
 * Builds a dialog that is open from the first render, so a sample needs no click to show it.
 * Callers supply the words and, if they like, the `presentation`, which is passed on to `Dialog`.
 */
import type { ComponentProps } from 'react'
import { Field, FieldLabel } from '../../../../src/renderer/ui/kit/forms/field.tsx'
import { Input } from '../../../../src/renderer/ui/kit/forms/input.tsx'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  DialogTrigger,
} from '../../../../src/renderer/ui/kit/popups/dialog.tsx'

/**
 * Only `presentation` is picked from the dialog, so a caller cannot take over whether it is open.
 */
interface FormDialogProps extends Pick<ComponentProps<typeof Dialog>, 'presentation'> {
  trigger: string
  title: string
  description: string
  /**
   * The value is only where the input starts, which then keeps what is typed.
   */
  field: { label: string; value: string }
  /**
   * The label of the second button, which closes the dialog just as Cancel does.
   */
  action: string
}

/** An open dialog with one field. */
export const FormDialog = ({ trigger, title, description, field, action, ...props }: FormDialogProps) => (
  <Dialog defaultOpen {...props}>
    <DialogTrigger>{trigger}</DialogTrigger>
    <DialogContent>
      <DialogTitle>{title}</DialogTitle>
      <DialogDescription>{description}</DialogDescription>
      <Field style={{ marginTop: 16 }}>
        <FieldLabel>{field.label}</FieldLabel>
        <Input defaultValue={field.value} />
      </Field>
      <DialogFooter>
        <DialogClose tone="plain">Cancel</DialogClose>
        <DialogClose tone="ink">{action}</DialogClose>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
