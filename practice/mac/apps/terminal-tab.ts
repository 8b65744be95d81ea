/*
 * Builds one terminal tab: a button for the tab strip, and a panel with output, prompt and command
 * line. Keys go to the shell over a WebSocket, and each message that comes back is a whole screen,
 * which replaces the title, output and prompt. The owner places both elements, hears of changes
 * through the callbacks, and calls `end` to close the socket and remove them.
 */
import { element } from './element.ts'
import { SHELL_PATH, type ShellScreen } from './shell-link.ts'

/** What Control sends with these keys. */
const CONTROL_KEYS: Record<string, string> = { c: '\x03', d: '\x04', l: '\x0c', u: '\x15', z: '\x1a' }

interface TabEvents {
  onTitle(): void
  onChosen(): void
  /** The shell has exited. */
  onEnded(): void
}

export type TerminalTab = ReturnType<typeof createTerminalTab>

/** One real shell. The line is edited in a text field and reaches the shell with Return. */
export function createTerminalTab({ onTitle, onChosen, onEnded }: TabEvents) {
  const history: string[] = []
  // The place in `history` that the arrow keys have reached. When it equals the length, it is past
  // the newest line and the field is empty.
  let historyAt = 0
  let title = 'Terminal'

  const log = element('pre', { role: 'log', ariaLabel: 'Output' })
  const prompt = element('span')
  const line = element('input', { ariaLabel: 'Command line', autocomplete: 'off', spellcheck: false })
  const panel = element(
    'div',
    { className: 'shell' },
    log,
    element('div', { className: 'line' }, prompt, line),
  )
  const button = element('button', { type: 'button', role: 'tab', onclick: onChosen }, title)

  // The address's fragment holds the secret without which no shell is started.
  const socket = new WebSocket(`ws://${location.host}${SHELL_PATH}?${location.hash.slice(1)}`)
  const opened = new Promise((resolve) => socket.addEventListener('open', resolve))
  // Text sent before the socket is open waits for it, and the promise's callbacks keep the order
  // of the calls.
  const send = (text: string) => void opened.then(() => socket.send(text))
  // This also fires after `end`, so `onEnded` must cope with a tab that its owner has already
  // closed.
  socket.addEventListener('close', onEnded)
  socket.addEventListener('message', ({ data }) => {
    const screen: ShellScreen = JSON.parse(data)
    title = screen.title
    button.textContent = title
    button.dataset.tty = screen.tty
    log.textContent = screen.output
    prompt.textContent = screen.prompt
    panel.scrollTop = panel.scrollHeight
    onTitle()
  })

  line.addEventListener('keydown', (event) => {
    const control = event.ctrlKey && !event.metaKey ? CONTROL_KEYS[event.key] : undefined
    if (control) {
      // The shell hasn't seen the unsent line, so clearing it has to happen here as well.
      if (event.key === 'c' || event.key === 'u') line.value = ''
      send(control)
      // Control stands in for Command in the menus' keys.
      event.stopPropagation()
    } else if (event.key === 'Enter') {
      // Blank lines and repeats of the last command are sent too, but not remembered.
      if (line.value.trim() && line.value !== history.at(-1)) history.push(line.value)
      historyAt = history.length
      send(`${line.value}\r`)
      line.value = ''
    } else if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      // With two remembered lines the place starts at 2. Up goes to 1, then 0, and stays there;
      // Down stops at 2, where there is no entry and the field becomes empty.
      historyAt = Math.min(Math.max(historyAt + (event.key === 'ArrowUp' ? -1 : 1), 0), history.length)
      line.value = history[historyAt] ?? ''
    } else return
    // Other keys have returned by now, so ordinary typing still reaches the field.
    event.preventDefault()
  })
  panel.addEventListener('click', () => {
    // Dragging over the output also ends in a click, and the field must not take the focus from a
    // fresh selection.
    if (getSelection()?.isCollapsed) line.focus()
  })

  return {
    button,
    panel,
    // A function, since the shell can change the title at any time.
    title: () => title,
    setSelected(selected: boolean) {
      button.ariaSelected = String(selected)
      panel.hidden = !selected
      if (selected) line.focus()
    },
    end() {
      socket.close()
      button.remove()
      panel.remove()
    },
  }
}
