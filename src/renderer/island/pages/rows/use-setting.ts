import { useRef } from 'react'
import { useFetched } from './use-fetched.ts'

interface SettingCalls<T> {
  read(): Promise<T | null | undefined> | undefined
  /** Returns the value that is stored now. */
  write(value: T): Promise<T>
}

/** A stored setting. A change shows at once, and is taken back when it could not be stored. */
export function useSetting<T>(initial: T, { read, write }: SettingCalls<T>) {
  const { value, set } = useFetched(read, initial)
  const latest = useRef(0)

  async function change(next: T): Promise<void> {
    const own = ++latest.current
    set(next)
    const stored = await write(next).catch(() => value)
    if (own === latest.current) set(stored)
  }

  return [value, (next: T) => void change(next)] as const
}
