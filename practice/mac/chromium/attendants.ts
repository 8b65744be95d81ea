/*
 * Runs a script, the attendant, in the documents of chosen DevTools sessions and keeps its orders
 * current. It lives in a separate JavaScript world and reports through the `tellMac` binding,
 * whose messages are passed to `hear`. Each session's entry holds its orders, the script
 * registered for future documents, and the contexts of live ones. New orders must reach both: the
 * script is registered afresh, and the running attendants are called directly.
 */
import { type AttendantOrders, attend } from '../screen/attendant.ts'
import type { DocumentNews } from '../screen/calls.ts'
import type { Chord } from '../screen/keys.ts'
import type { DevTools } from './devtools.ts'

/**
 * The script, the binding and the filter for contexts must all use this same name, or messages and
 * updates miss the attendants.
 */
const worldName = 'mac'

export interface Attendants {
  /**
   * Injects an attendant into each of the session's later documents. Await it before starting the next
   * navigation.
   */
  attend(session: string, orders: Omit<AttendantOrders, 'shortcuts'>): Promise<void>
  /**
   * Only forgets the session, so that later updates and context events pass it by; nothing is sent
   * to Chromium.
   */
  leave(session: string): void
  setTakesKeyboard(session: string, takesKeyboard: boolean): void
  /** Chords that are kept from every page. */
  setShortcuts(shortcuts: Chord[]): void
}

/** The Mac's scripts that are injected into every document on the screen. `hear` receives their messages. */
export function createAttendants(
  devtools: DevTools,
  hear: (session: string, news: DocumentNews) => void,
): Attendants {
  interface Attended {
    /**
     * The shortcuts are left out because all sessions share them; they are merged in when orders
     * are sent.
     */
    orders: Omit<AttendantOrders, 'shortcuts'>
    /** The execution contexts of its live documents. */
    contexts: Set<number>
    /**
     * Chromium's identifier for the registered script, needed to remove it. Absent until the first
     * registration is answered, or when the last one failed.
     */
    script?: string
  }
  const sessions = new Map<string, Attended>()
  let shortcuts: Chord[] = []

  async function install(session: string, attended: Attended) {
    const orders = JSON.stringify({ ...attended.orders, shortcuts })
    // The function travels as its own source text, so `attend` can't use imports or variables from
    // around it; what it needs must come in through the JSON. What it returns is kept as
    // `attendant`, the function that `update` calls with new orders.
    const source = `globalThis.attendant = (${attend})(${orders})`
    const script = { source, worldName }
    // The new script is requested before the old one is removed, and awaited only afterwards, so
    // that no document starts without one in between. A failed request gives undefined, and
    // `install` still resolves.
    const added = devtools
      .send('Page.addScriptToEvaluateOnNewDocument', script, session)
      .catch(() => undefined)
    if (attended.script) {
      devtools.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: attended.script }, session)
    }
    attended.script = (await added)?.identifier
  }

  /** Updates the scripts for future documents, and notifies the running attendants. */
  function update(session: string, attended: Attended) {
    void install(session, attended)
    const expression = `attendant(${JSON.stringify({ ...attended.orders, shortcuts })})`
    // These documents have already run their script, so registering a new one doesn't reach them.
    for (const contextId of attended.contexts)
      devtools.tell('Runtime.evaluate', { expression, contextId }, session)
  }

  devtools.on('Runtime.executionContextCreated', ({ context }, session) => {
    // The page's own world and others have different names and are passed over. A message without
    // a session looks up the empty key, which finds nothing unless a session has that name.
    if (context.name === worldName) sessions.get(session ?? '')?.contexts.add(context.id)
  })
  devtools.on('Runtime.executionContextDestroyed', ({ executionContextId }, session) => {
    sessions.get(session ?? '')?.contexts.delete(executionContextId)
  })
  devtools.on('Runtime.executionContextsCleared', (_, session) => {
    sessions.get(session ?? '')?.contexts.clear()
  })
  devtools.on('Runtime.bindingCalled', ({ name, payload }, session) => {
    // The payload is a string, since a binding carries nothing else; the attendant must send JSON.
    if (name === 'tellMac' && session) hear(session, JSON.parse(payload))
  })

  return {
    attend(session, orders) {
      const attended: Attended = { orders, contexts: new Set() }
      // The entry has to exist before `Runtime.enable`, because the contexts announced from then
      // on are stored in it.
      sessions.set(session, attended)
      devtools.tell('Runtime.enable', {}, session)
      devtools.tell('Runtime.addBinding', { name: 'tellMac', executionContextName: worldName }, session)
      return install(session, attended)
    },
    leave: (session) => void sessions.delete(session),
    setTakesKeyboard(session, takesKeyboard) {
      const attended = sessions.get(session)
      // An unchanged value is dropped here, which spares a new registration and a call into each
      // live document.
      if (!attended || attended.orders.takesKeyboard === takesKeyboard) return
      // This is the object that the caller handed to `attend`, so the caller sees the change too.
      attended.orders.takesKeyboard = takesKeyboard
      update(session, attended)
    },
    setShortcuts(next) {
      // Stored first, because `update` reads it, as do sessions that are attended later.
      shortcuts = next
      for (const [session, attended] of sessions) update(session, attended)
    },
  }
}
