import type { PermissionCardPayload } from '../../shared/ipc/permissions.ts'
import type { IslandState } from '../../shared/island/state.ts'

export interface IslandView {
  /** Null until it is known. */
  signedIn: boolean | null
  permission: PermissionCardPayload | null
  /** What hangs open under the strip; null at rest. */
  card: 'sign-in' | 'permission' | null
  /** Whether the island is on screen. */
  visible: boolean
  /** Grows each time that the island is shown or asked for. */
  summons: number
}

export type IslandEvent =
  | { kind: 'update'; change: Partial<IslandState> }
  | { kind: 'session'; signedIn: boolean }
  | { kind: 'shown'; gesture: boolean }
  | { kind: 'left' }
  | { kind: 'strip pressed' }
  /** The user turned to something else. */
  | { kind: 'rest' }

export const atStart: IslandView = {
  signedIn: null,
  permission: null,
  card: null,
  visible: false,
  summons: 0,
}

/** A card that the user folded away stays there until the strip is pressed or the island is asked for again. */
export function nextView(view: IslandView, event: IslandEvent): IslandView {
  const { signedIn, permission, card } = view
  const waiting = permission && 'permission'
  switch (event.kind) {
    case 'update': {
      const { permission: next } = event.change
      if (next === undefined) return view
      if (!next) return { ...view, permission: null, card: card === 'permission' ? null : card }
      return { ...view, permission: next, card: permission ? card : (card ?? 'permission') }
    }
    case 'session':
      return {
        ...view,
        signedIn: event.signedIn,
        card: event.signedIn && card === 'sign-in' ? waiting : card,
      }
    case 'shown': {
      // Whoever calls for Jarn while signed out has to sign in before anything else.
      const asked = event.gesture && signedIn !== true ? 'sign-in' : waiting
      return { ...view, visible: true, summons: view.summons + 1, card: asked ?? card }
    }
    case 'left':
      return { ...view, visible: false }
    case 'strip pressed':
      return { ...view, card: card ? null : (waiting ?? (signedIn === false ? 'sign-in' : null)) }
    case 'rest':
      return { ...view, card: null }
  }
}
