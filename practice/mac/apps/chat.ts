/*
 * Shows a chat whose contacts answer each message after a short wait. Contacts and messages belong
 * to the module, so conversations outlast the window, while the selected contact and the elements
 * belong to one window. Selecting, sending and a reply's arrival each change this state and then
 * call `show`, which redraws the messages and brings the contact rows up to date.
 */
import { appIcon, element, oneWindow, selectableRows } from './element.ts'
import type { MacForApps, PracticeApp } from './practice-app.ts'

interface Message {
  from: string
  text: string
}

interface Contact {
  name: string
  color: string
  messages: Message[]
  /** The contact's next replies. The last one repeats. */
  replies: string[]
}

/**
 * Also the mark of one's own messages, so no contact may have this name.
 */
const me = 'You'
const replyAfterMs = 1500

const contacts: Contact[] = [
  {
    name: 'Mara Lind',
    color: '#3f7f73',
    messages: [
      { from: 'Mara Lind', text: 'Are we still on for Thursday?' },
      { from: me, text: 'Yes, the train leaves at 08:12.' },
      { from: 'Mara Lind', text: 'Good. Which platform?' },
    ],
    replies: ['Perfect, see you there.', 'Sounds good.'],
  },
  {
    name: 'Tomas Reyes',
    color: '#a4553f',
    messages: [{ from: 'Tomas Reyes', text: 'Could you send me the budget before noon?' }],
    replies: ['Thanks, got it.', 'I will look at it this afternoon.'],
  },
  {
    name: 'Book club',
    color: '#6a5aa8',
    messages: [
      { from: 'Priya', text: 'Next one is “A field guide to mosses”.' },
      { from: 'Anton', text: 'Is that a novel?' },
    ],
    replies: ['Noted!'],
  },
]

function openChat(mac: MacForApps) {
  let current = contacts[0]!

  const list = element('div', { role: 'listbox', className: 'rows', ariaLabel: 'Contacts' })
  const name = element('h1')
  const log = element('div', { role: 'log', className: 'log', ariaLabel: 'Messages', tabIndex: 0 })
  const text = element('input', { ariaLabel: 'Message', placeholder: 'Message', autocomplete: 'off' })
  const send = element('button', { className: 'primary' }, 'Send')

  // The rows are made once and only updated later, so a redraw does not take the focus from them.
  const rows = contacts.map((contact) => {
    // The initial is hidden from assistive technology, since the full name follows it.
    const picture = element('span', { className: 'picture', ariaHidden: 'true' }, contact.name.slice(0, 1))
    picture.style.background = contact.color
    const last = element('span', {})
    const row = element(
      'div',
      { role: 'option', ariaSelected: 'false', tabIndex: -1 },
      picture,
      element('div', {}, element('strong', {}, contact.name), last),
    )
    return { contact, row, last }
  })
  list.append(...rows.map(({ row }) => row))

  function show() {
    name.textContent = current.name
    log.replaceChildren(
      ...current.messages.map(({ from, text }) =>
        element(
          'p',
          { className: from === me ? 'mine' : '' },
          element('span', { className: 'quiet' }, from),
          element('span', { className: 'bubble' }, text),
        ),
      ),
    )
    // Comes after the messages are in place, as the height depends on them. It keeps the newest
    // one in view.
    log.scrollTop = log.scrollHeight
    for (const { contact, row, last } of rows) {
      row.ariaSelected = String(contact === current)
      // Only the selected row can be reached with Tab; the arrow keys lead to the others.
      row.tabIndex = contact === current ? 0 : -1
      last.textContent = contact.messages.at(-1)?.text ?? ''
    }
  }

  selectableRows(list, (row) => {
    current = rows.find((candidate) => candidate.row === row)?.contact ?? current
    // The draft is dropped, so that it cannot go to the wrong contact.
    text.value = ''
    // Setting the value from code fires no input event, so the button has to be disabled here as
    // well.
    send.disabled = true
    show()
  })

  const form = element('form', {}, text, send)
  text.addEventListener('input', () => {
    // Spaces alone count as an empty message.
    send.disabled = !text.value.trim()
  })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    // Held for the timer below: another contact may be selected before the reply comes.
    const contact = current
    if (!text.value.trim()) return
    contact.messages.push({ from: me, text: text.value.trim() })
    text.value = ''
    send.disabled = true
    show()
    setTimeout(() => {
      // Replies are used up until one is left. With two of them, the first message gets the first
      // reply and all later ones get the second. Reopening the window does not bring used replies
      // back.
      const reply = contact.replies.length > 1 ? contact.replies.shift() : contact.replies[0]
      contact.messages.push({ from: contact.name, text: reply ?? '' })
      // If another contact is selected by now, the reply is seen only as the last text in its own
      // contact's row.
      show()
    }, replyAfterMs)
  })

  const content = element(
    'div',
    { className: 'practice-app chat' },
    element('aside', {}, list),
    element('main', {}, element('header', {}, name), log, form),
  )
  const window = mac.openWindow({ title: 'Chat', width: 700, height: 460, content })
  send.disabled = true
  show()
  text.focus()
  return { window }
}

const theChat = oneWindow(openChat)

export const chat: PracticeApp = {
  name: 'Chat',
  ownName: 'Parley',
  bundleId: 'practice.chat',
  icon: appIcon(
    '#3d9a6c',
    '<path d="M16 18h32a4 4 0 0 1 4 4v16a4 4 0 0 1-4 4H30l-10 9v-9h-4a4 4 0 0 1-4-4V22a4 4 0 0 1 4-4z" fill="#fff"/><g fill="#3d9a6c"><circle cx="23" cy="30" r="2.6"/><circle cx="32" cy="30" r="2.6"/><circle cx="41" cy="30" r="2.6"/></g>',
  ),
  open: (mac) => void theChat(mac),
}
