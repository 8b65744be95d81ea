import type { ControlEvent } from '../../desktop/menus/control-helper.ts'

interface UserInputDeps {
  /** Replaces the list of processes for which the user's own input is reported. */
  watch(pids: readonly number[]): Promise<{ ok: boolean; tap: boolean }>
  onControlEvent(listener: (event: ControlEvent) => void): unknown
}

export type FollowUserInput = ReturnType<typeof createUserInput>

/** Tells the tasks that work in windows of the user's when the user does something in the same application. */
export function createUserInput({ watch, onControlEvent }: UserInputDeps) {
  const followers = new Set<{ pid: number; onInput(): void }>()
  const watchAll = () => watch([...followers].map(({ pid }) => pid))

  onControlEvent(({ event, pid }) => {
    // While the helper starts again, input may go unnoticed.
    const isMeant = (follower: { pid: number }) =>
      event === 'watch-lost' || (event === 'user-input' && follower.pid === pid)
    for (const follower of followers) if (isMeant(follower)) follower.onInput()
  })

  /** Resolves to a function that ends it, or to undefined when macOS doesn't report the user's input. */
  return async function followUserInput(pid: number, onInput: () => void): Promise<(() => void) | undefined> {
    const follower = { pid, onInput }
    const end = () => {
      if (followers.delete(follower)) void watchAll()
    }
    followers.add(follower)
    const { ok, tap } = await watchAll()
    if (ok && tap) return end
    end()
    return undefined
  }
}
