interface FocusedSample {
  none?: boolean
  role?: string
  editable?: boolean
  value?: string
}

interface FocusedExpectation {
  editable?: boolean
  /** Matches any part of the role, in any case. */
  role?: string
  valueIncludes?: string
}

const EDITABLE_ROLE =
  /^(?:ax(?:textfield|textarea|searchfield|combobox|securetextfield)|textfield|textarea|textbox)$/

/** Whether the focused element, read back after typing, is what the caller expected. */
export function focusedReadbackSatisfies(
  sample: FocusedSample | null | undefined,
  expected: FocusedExpectation = {},
): boolean {
  if (!sample || sample.none) return false
  const role = (sample.role ?? '').trim().toLowerCase()
  if (expected.editable && !sample.editable && !EDITABLE_ROLE.test(role)) return false
  if (expected.role && !role.includes(expected.role.trim().toLowerCase())) return false
  return (sample.value ?? '').includes(expected.valueIncludes ?? '')
}
