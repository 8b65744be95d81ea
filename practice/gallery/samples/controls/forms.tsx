/*
 * Shows the form fields in one form: filled in, required, searchable, disabled and with several
 * lines. The error of the required field appears only after a submit, which `play` asks for.
 */
import { Search } from 'lucide-react'
import { Button } from '../../../../src/renderer/ui/kit/controls/button.tsx'
import {
  Field,
  FieldDescription,
  FieldError,
  FieldLabel,
} from '../../../../src/renderer/ui/kit/forms/field.tsx'
import { Input, InputClear, InputGroup } from '../../../../src/renderer/ui/kit/forms/input.tsx'
import type { ControlSample } from './control-sample.ts'

/**
 * The signature is written in braces because a plain JSX attribute would keep `\n` as two
 * characters instead of a line break.
 */
export const FORMS: Record<string, ControlSample> = {
  'control fields': {
    content: (
      <form className="form">
        <Field name="server">
          <FieldLabel>Server</FieldLabel>
          <Input defaultValue="mail.larkspur.example" />
          <FieldDescription>The address that your provider gave you.</FieldDescription>
        </Field>
        <Field name="user">
          <FieldLabel>User name</FieldLabel>
          <Input required placeholder="ada@larkspur.example" />
          <FieldError match="valueMissing">Enter the name that you sign in with.</FieldError>
        </Field>
        <InputGroup>
          <Search size={14} aria-hidden="true" />
          <Input aria-label="Search" defaultValue="Calendar" />
          <InputClear />
        </InputGroup>
        <Field disabled>
          <FieldLabel>Port</FieldLabel>
          <Input defaultValue="993" />
        </Field>
        <Field>
          <FieldLabel>Signature</FieldLabel>
          <Input defaultValue={'Ada\nLarkspur Goods'} render={<textarea rows={2} />} />
        </Field>
        <Button tone="ink" type="submit">
          Connect
        </Button>
      </form>
    ),
    play() {
      // The user name is required and empty, so validation stops the submit: its error shows, and
      // the page does not navigate away. With a value there, the form would really be sent.
      document.querySelector('form')!.requestSubmit()
    },
  },
}
