import { setTimeout as sleep } from 'node:timers/promises'
import type { Point } from '../src/platform/screen.ts'
import { MORPH_MS } from '../src/shared/island/sizes.ts'
import type { Person } from './person.ts'

const PATIENCE_MS = 60_000
const POLL_MS = 25
const SUMMON_AGAIN_MS = 7000
/** How long a press may be under way on a busy machine. */
const PRESS_WAIT_MS = 15_000
const PRESS_LOOK_MS = 250
const ENTER_WAIT_MS = 10_000
const SENT_LOOK_MS = 1000

/** The titles of Jarn's windows, by their pages. */
const WINDOWS: Record<string, string> = {
  'index.html': 'Jarn',
  'island.html': 'Jarn island',
  'onboarding.html': 'Welcome to Jarn',
  'stage.html': 'Set up Jarn',
  'update.html': '',
}

/** The names of the yes and no buttons on each kind of card. */
const CARD_BUTTONS = [
  ['1 Do it', '2 Not now'],
  ['Yes', 'No'],
] as const
/** A script that returns the names of the buttons that can be pressed. Those of a view that fades out are inert. */
const ENABLED_BUTTONS = `[...document.querySelectorAll('button:enabled:not([inert] *)')].map((each) => (each.ariaLabel || each.innerText).replace(/\\s+/g, ' ').trim())`

/** The source of a function that returns the visible element with this name. */
const lookup = (name: string, within: string) => `() =>
  [...document.querySelectorAll(${JSON.stringify(`${within} :is(a, button, input)`)})].find((element) =>
    (element.ariaLabel || element.innerText || '').replace(/\\s+/g, ' ').trim() === ${JSON.stringify(name)} &&
    element.checkVisibility({ visibilityProperty: true }) &&
    // The buttons of a view that fades out are inert.
    !element.closest('[inert]'))`

/** A script that returns the centre of the element with this name once it stops moving, or null. */
const findByName = (name: string, within: string) => `(async () => {
  const find = ${lookup(name, within)}
  function look() {
    const found = find()
    if (!found) return 'null'
    const { x, y, width, height } = found.getBoundingClientRect()
    const centre = { x: x + width / 2, y: y + height / 2 }
    const top = document.elementFromPoint(centre.x, centre.y)
    // During a view transition every point belongs to the root, and a press can be lost. On the screen, a window of Jarn's
    // can lie over an alert.
    const isCovered = top === document.documentElement || top instanceof HTMLIFrameElement
    return JSON.stringify(isCovered ? null : centre)
  }
  const before = look()
  await new Promise((resolve) => setTimeout(resolve, 60))
  return before === look() ? JSON.parse(before) : null
})()`

/** A script that notes whether the next press of the mouse is on the element with this name. */
const watchPress = (name: string, within: string) => `{
  const find = ${lookup(name, within)}
  window.pressHits = new Promise((resolve) => {
    addEventListener('pointerdown', ({ clientX, clientY }) => {
      const { left, right, top, bottom } = find()?.getBoundingClientRect() ?? {}
      resolve(left <= clientX && clientX <= right && top <= clientY && clientY <= bottom)
    }, { capture: true, once: true })
  })
}; undefined`
/**
 * A script that returns false when the press missed, and null while there was none. A page that was replaced since has no
 * record of it.
 */
const PRESS_HITS = `Promise.race([
  window.pressHits,
  new Promise((resolve) => setTimeout(resolve, ${PRESS_LOOK_MS}, null)),
])`

/** A script that notes the next press of Enter. Returns what has been typed. */
const WATCH_ENTER = `{
  window.enterArrived = new Promise((resolve) => {
    addEventListener('keydown', function heard({ key }) {
      if (key !== 'Enter') return
      removeEventListener('keydown', heard, true)
      resolve(true)
    }, true)
  })
}; document.activeElement.value`
/** A script that returns false when Enter went to another window. */
const ENTER_ARRIVED = `Promise.race([
  window.enterArrived,
  new Promise((resolve) => setTimeout(resolve, ${ENTER_WAIT_MS}, false)),
])`

/**
 * A script that returns whether the Enter after this text was ignored. A question or a card that has just come up takes the
 * keys for typing that was meant for another app, and the field then keeps the text. On a busy machine, a text that was
 * sent also stays there for a moment, and one that Jarn could not take yet comes back into the panel's field.
 */
const ignoredEnter = (text: string) => `(async () => {
  const keepsText = () => [...document.querySelectorAll('input, textarea')].some(
    ({ ariaLabel, readOnly, value }) =>
      ['Your answer', 'Ask Jarn'].includes(ariaLabel) && !readOnly && value === ${JSON.stringify(text)}
  )
  const deadline = Date.now() + ${ENTER_WAIT_MS}
  const wait = () => new Promise((resolve) => setTimeout(resolve, 50))
  while (keepsText() && Date.now() < deadline) await wait()
  const sentAt = Date.now()
  while (!keepsText() && document.querySelector('.notch[data-mode=panel]') && Date.now() - sentAt < ${SENT_LOOK_MS})
    await wait()
  return keepsText()
})()`

/** A script that returns why nothing can be typed into the island yet, or an empty text. */
const WHY_NO_TEXT = `(() => {
  const named = (element) => element?.cloneNode().outerHTML.slice(0, 200)
  function reason() {
    const { activeElement } = document
    if (!document.hasFocus()) return 'its window does not have the focus'
    // A page of the panel keeps the focus in its own field until the summons arrives.
    const askField = document.querySelector('.notch[data-mode=panel] input[aria-label="Ask Jarn"]:not([inert] *)')
    if (!activeElement.matches('input, textarea') || (askField && askField !== activeElement))
      return 'the focus is on ' + named(activeElement)
    // The entry pose stands still for a moment, so a press would aim at where a button is then.
    if (document.querySelector('.notch--enter')) return 'it is still appearing'
    // Only the island's own shape counts. In the views, Chromium never starts the transition of an element that is
    // scrolled out of sight when the window is hidden in the same moment.
    const moving = document.getAnimations()
      .find((each) => each instanceof CSSTransition && !each.effect.target.closest('.notch-view'))
    return moving ? moving.transitionProperty + ' still changes on ' + named(moving.effect.target) : ''
  }
  const found = reason()
  return found && found + '. It shows: ' + document.body.innerText.replace(/\\s+/g, ' ').slice(0, 200)
})()`

/** Repeats the attempt until it no longer throws. */
export async function retry<T>(attempt: () => Promise<T>): Promise<T> {
  const deadline = Date.now() + PATIENCE_MS
  for (;;) {
    try {
      return await attempt()
    } catch (error) {
      if (Date.now() > deadline) throw error
    }
    await sleep(POLL_MS)
  }
}

/** Operates Jarn's pages with the pointer and the keyboard, as a person does. */
export function controlJarn(person: () => Person) {
  const run = <T>(page: string, script: string) => person().call('runInPage', { page, script }) as Promise<T>
  const onScreen = <T>(script: string) => person().call('run', { script }) as Promise<T>

  /** Clicks what has this name, in one of Jarn's pages or in a part of the screen. A `count` of 2 is a double click. */
  async function press(name: string, place: string, { count = 1 } = {}) {
    const title = WINDOWS[place]
    const within = title === undefined ? place : 'body'
    const inPlace = <T>(script: string) => (title === undefined ? onScreen<T>(script) : run<T>(place, script))
    /** The frame of a visible window. */
    const frame = `document.querySelector('[data-app=Jarn]:not([inert]) > iframe[title="${title}"]')`
    async function find(): Promise<Point | null> {
      const at = await inPlace<Point | null>(findByName(name, within))
      if (title === undefined) return at
      const window = await onScreen<Point | null>(`${frame}?.getBoundingClientRect().toJSON() ?? null`)
      return at && window && { x: window.x + at.x, y: window.y + at.y }
    }
    const takesClickAt = ({ x, y }: Point) =>
      onScreen<boolean>(
        title === undefined
          ? `!(document.elementFromPoint(${x}, ${y}) instanceof HTMLIFrameElement)`
          : `document.elementFromPoint(${x}, ${y}) === ${frame}`,
      )
    async function pressMissed(at: Point): Promise<boolean> {
      const deadline = Date.now() + PRESS_WAIT_MS
      let hits = await inPlace(PRESS_HITS)
      let isOnTop = true
      while (hits === null && isOnTop && Date.now() < deadline) {
        // Another window that has come over it may have taken the press, or the press itself has closed it.
        isOnTop = await takesClickAt(at)
        hits = await inPlace(PRESS_HITS)
      }
      return hits === null || hits === false
    }
    await retry(async () => {
      const found = await find()
      if (!found) throw new Error(`There is no ${name} in ${place}.`)
      await inPlace(watchPress(name, within))
      if (title !== undefined) {
        // Jarn's windows are click-through until they have received a pointer move.
        await person().call('movePointer', found)
        if (!(await takesClickAt(found))) throw new Error(`${place} takes no click on ${name}.`)
        // A window that is being resized moves its buttons. The island's window shrinks only after its content has changed,
        // and a press in that moment can hit the button beside.
        if (place === 'island.html') await sleep(MORPH_MS)
        const now = await find()
        if (now?.x !== found.x || now.y !== found.y) throw new Error(`${name} in ${place} keeps moving.`)
      }
      await person().call('click', { ...found, count })
      // On a busy machine the button can still move or go before the press. Its page may close after it.
      const missed = await pressMissed(found).catch(() => false)
      if (missed) throw new Error(`The press on ${name} in ${place} missed it.`)
    })
  }

  async function chooseInTray(row: string) {
    await retry(async () => {
      await press('Jarn', '.tray')
      // A press outside an open menu only closes it.
      if (!(await onScreen(`document.querySelector('[role=menu]') !== null`)))
        throw new Error('The tray has no menu.')
    })
    await press(row, '[role=menu]')
  }

  /**
   * Opens the island from the tray and waits until one of its text fields has the keyboard. A running ask would take what
   * is typed, so it is waited for, unless it is `steered`.
   */
  async function summon({ steered = false } = {}) {
    const isBusy = () => run<boolean>('island.html', `!!document.querySelector('.notch[data-mode=working]')`)
    await retry(async () => {
      if (!steered && (await isBusy())) throw new Error('An ask is still running.')
    })
    async function choose() {
      await chooseInTray('Open Jarn')
      return Date.now()
    }
    let chosenAt = await choose()
    const shown = `document.querySelector('[data-app=Jarn]:not([inert]) > iframe[title="Jarn island"]') !== null`
    await retry(async () => {
      // On a busy machine an earlier blur can reach Jarn after the summons, and the island retracts.
      if (Date.now() - chosenAt > SUMMON_AGAIN_MS) chosenAt = await choose()
      if (!(await person().call('run', { script: shown }))) throw new Error('The island did not open.')
      const reason = await run<string>('island.html', WHY_NO_TEXT)
      if (reason) throw new Error(`The island takes no text, because ${reason}`)
    })
  }

  return {
    /** Runs a script in one of Jarn's pages. */
    run,
    /** Runs a script in the page that draws the practice Mac. */
    onScreen,
    press,
    chooseInTray,
    summon,
    /** Presses the push-to-talk keys. Without Accessibility, Jarn does not notice them. */
    holdKeys: () => person().call('setHardware', { keysHeld: true }),
    releaseKeys: () => person().call('setHardware', { keysHeld: false }),
    knock: (count: number) => person().call('knock', { count }),
    setLid: ({ closed }: { closed: boolean }) => person().call('setHardware', { lidClosed: closed }),
    /** "ok" once the push-to-talk keys work, else the reason why they do not. */
    keysHealth: () => run<string>('island.html', 'jarnIsland.getPttHealth().then(({ reason }) => reason)'),
    /** The text that the island shows. */
    island: () => run<string>('island.html', 'document.body.innerText').catch(() => ''),
    /** The names of the yes and no buttons of the card that the island shows, if it shows one. */
    async cardButtons() {
      const names = await run<string[]>('island.html', ENABLED_BUTTONS)
      return CARD_BUTTONS.find((pair) => pair.every((name) => names.includes(name)))
    },
    /**
     * Types an ask into the island and sends it, after `pauseMs`. The user must be signed in. `steered` is meant for a
     * running ask.
     */
    async ask(text: string, { pauseMs = 0, ...options }: { steered?: boolean; pauseMs?: number } = {}) {
      let isAgain = false
      await retry(async () => {
        await summon(options)
        // On a busy machine the island can still retract, and takes only a part of the text, or not the key that sends it.
        if (isAgain) await person().call('pressKeys', { keys: 'cmd+a' })
        isAgain = true
        await person().call('typeText', { text })
        const typed = await run('island.html', WATCH_ENTER)
        if (typed !== text) throw new Error(`The island took "${typed}" of the ask "${text}".`)
        if (pauseMs) await sleep(pauseMs)
        await person().call('pressKeys', { keys: 'enter' })
        // The ask may end Jarn.
        const arrived = await run('island.html', ENTER_ARRIVED).catch(() => true)
        if (arrived === false)
          throw new Error(`The ask "${text}" was not sent, since another window took the key.`)
        if (await run<boolean>('island.html', ignoredEnter(text)).catch(() => false))
          throw new Error(`The ask "${text}" was not sent, since a question or a card had just come up.`)
      })
    },
  }
}
