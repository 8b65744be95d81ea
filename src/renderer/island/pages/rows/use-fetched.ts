import { type SetStateAction, useEffect, useEffectEvent, useRef, useState } from 'react'

type Answer<T> = T | null | undefined

/**
 * Reads a value from the main process when the component is shown, and again after each `reload`. A failed
 * read, or an answer of nothing, keeps the value and sets `isUnavailable`. `set` replaces the value, and drops
 * a read that is still under way.
 */
export function useFetched<T>(read: () => Promise<Answer<T>> | undefined, initial: T) {
  const [value, setValue] = useState(initial)
  const [isLoading, setIsLoading] = useState(true)
  const [isUnavailable, setIsUnavailable] = useState(false)
  const [reloads, setReloads] = useState(0)
  const turn = useRef(0)
  const readNow = useEffectEvent(read)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each reload reads again
  useEffect(() => {
    const own = ++turn.current
    function take(answer: Answer<T>): void {
      if (own !== turn.current) return
      setIsLoading(false)
      setIsUnavailable(answer === null || answer === undefined)
      if (answer !== null && answer !== undefined) setValue(answer)
    }
    setIsLoading(true)
    Promise.resolve(readNow()).then(take, () => take(undefined))
    return () => void turn.current++
  }, [reloads])

  function set(next: SetStateAction<T>): void {
    turn.current++
    setIsLoading(false)
    setValue(next)
  }

  return { value, isLoading, isUnavailable, set, reload: () => setReloads((count) => count + 1) }
}
