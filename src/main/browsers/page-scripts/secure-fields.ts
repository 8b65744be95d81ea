export const SECURE_ROLE = 'axsecuretextfield'

/** Whether an autocomplete attribute names a password. The hint is the field's label. */
function isPasswordAutocomplete(autocomplete = '', hint = ''): boolean {
  return autocomplete
    .toLowerCase()
    .split(/\s+/)
    .some(
      (token) =>
        token.includes('password') || (token === 'one-time-code' && /pass|pin|secret|token|otp/i.test(hint)),
    )
}

interface Field {
  inputType?: string
  role?: string
  autocomplete?: string
  label?: string
}

/** Applied in the page, so that the value is never read, and again to what the page reports. */
export const isSecureField = ({ inputType, role = '', autocomplete, label }: Field): boolean =>
  inputType === 'password' ||
  /^(?:ax)?securetextfield$/.test(role) ||
  isPasswordAutocomplete(autocomplete, label)
