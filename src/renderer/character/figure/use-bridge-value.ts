import { useEffect, useState } from 'react'

/**
 * Follows a value that the main process pushes. It is undefined until `read` or an event has given it, and null when
 * `read` fails. An event wins over a later reply of `read`, which may be older.
 */
export function useBridgeValue<Value>(
  subscribe: (callback: (value: Value) => void) => () => void,
  read?: () => Promise<Value>,
): Value | null | undefined {
  const [value, setValue] = useState<Value | null>()
  useEffect(() => {
    const setFirst = (first: Value | null) => setValue((known) => (known === undefined ? first : known))
    read?.().then(setFirst, () => setFirst(null))
    return subscribe(setValue)
  }, [subscribe, read])
  return value
}
