import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, it } from 'vitest'
import { situationOf } from '../practice/model/script/plan.ts'
import { TURN_LONG_EDGE } from '../src/main/agent/computer-use/hands/frames.ts'
import { entriesOf } from '../src/main/agent/loop/action-log/entries.ts'
import type { Rectangle } from '../src/platform/screen.ts'
import { emptyInterpretation, type WireStep, wirePlan, wireStep } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith, loggedAsk } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { panelKeys } from './panel.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(async () => {
  for (const permission of ['accessibility', 'screen', 'automation'] as const)
    await jarn.person.call('setPermission', { permission, word: 'granted' })
  await jarn.signIn()
})

const { onScreen } = jarn
const noteText = () => onScreen<string>(`document.querySelector('.notes textarea').value`)
const noteCount = () => onScreen<number>(`document.querySelectorAll('.notes [role=row]').length`)
const timesSent = async (word: string) =>
  (await onScreen<string>(`document.querySelector('.chat .log').innerText`)).split(word).length - 1
const newWord = () => `w${randomUUID().slice(0, 8)}`

/** By a real click: shortly after a run, an app that comes forward without one is sent back. */
const show = (app: string) => jarn.press(app, '#dock')

const planOf = (step: Partial<WireStep>) => ({
  json: wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'act', tool: 'computer', ...step })],
  }),
})

/** Waits for the ask's end, and returns the result of its first computer step. */
const firstStepOf = (said: string) =>
  soon.passes(() => {
    const entries = loggedAsk(jarn.userData, said)
    expect(entriesOf(entries, 'end')).toHaveLength(1)
    return entriesOf(entries, 'step').find(({ result }) => result.tool === 'computer')!.result
  })

const BUTTONS = `[...document.querySelectorAll('button:not([inert] *)')].map((each) => (each.ariaLabel || each.innerText).replace(/\\s+/g, ' ').trim())`

async function answerCard(yes: boolean) {
  const choice = await soon.passes(async () => {
    const name = (await jarn.run<string[]>('island.html', BUTTONS)).find((each) =>
      each.startsWith(yes ? '1 ' : '2 '),
    )
    expect(name).toBeDefined()
    return name!
  })
  await jarn.press(choice, 'island.html')
}

it('types into Notes while another app is in front, and verifies it', async () => {
  for (const name of ['Notes', 'Chat']) await show(name)
  const word = newWord()
  const said = `Type ${word} into Notes`
  await jarn.ask(said)
  const { state, out } = await firstStepOf(said)
  expect(await noteText()).toContain(word)
  expect(state).toBe('verified')
  expect(out).toContain('"action":"ax_type","targetLabel":"Note","verified":true')
})

it('celebrates an ask that did all, and not one that only opened the app', async () => {
  await jarn.run(
    'index.html',
    `{
      const states = (window.characterStates = [])
      document.querySelector('iframe').contentWindow.addEventListener('message', ({ data }) => {
        if (data?.type === 'jarn-rive-state') states.push(data.state)
      })
    }`,
  )
  const states = () => jarn.run<string[]>('index.html', 'characterStates')
  for (const [said, end] of [
    ['open Notes, then press Nonsense in Notes', 'waiting'],
    ['open Notes, then press cmd+s in Notes', 'celebrating'],
  ] as const) {
    await jarn.run('index.html', 'characterStates.length = 0')
    await jarn.ask(said)
    await soon(async () => (await states()).filter((state) => /celebrating|waiting/.test(state))).toEqual([
      end,
    ])
  }
})

it('types into the app that the step names when the ask names another one first', async () => {
  await show('Chat')
  const word = newWord()
  const said = `Look into Notes and put ${word} into Chat`
  const keys = { do: [{ focus: { role: 'textfield' } }, { key: 'cmd+a' }, { type: word }] }
  jarn.model.queue(planOf({ target: 'Chat', text: said, effect: 'change', input: JSON.stringify(keys) }))
  await jarn.ask(said)
  await firstStepOf(said)
  expect(await onScreen(`document.querySelector('.chat form input').value`)).toBe(word)
})

it.each([
  ['Mara', 1],
  ['Tomas', 0],
])('sends to %s only while that conversation is open, and otherwise asks nothing', async (name, sent) => {
  await show('Chat')
  const word = newWord()
  const said = `Send ${word} in Chat`
  const { json } = planOf({ target: 'Chat', text: said, effect: 'send' })
  const destination = {
    kind: 'person',
    id: `person:${name}`,
    display: name,
    account: '',
    from: 'user',
  } as const
  jarn.model.queue({
    kind: 'plan',
    json: { ...json, interpretation: { ...json.interpretation, destination } },
  })
  await jarn.ask(said)
  if (sent) {
    await soon(jarn.island).toContain('Should I send this to Mara Lind?')
    await answerCard(true)
  }
  const { out } = await firstStepOf(said)
  expect(await timesSent(word)).toBe(sent)
  expect(out?.includes('wrong_recipient')).toBe(sent === 0)
})

it.each([
  ['the hands', 'send', false],
  ['the hands', 'read', false],
  ['the hands', 'read', true],
  ['keys', 'send', false],
  ['keys', 'read', true],
  ['keys with NumpadEnter', 'change', false],
  ['keys with meta+enter', 'change', false],
] as const)('asks before %s send in a step labelled "%s"; yes: %s', async (way, effect, yes) => {
  await show('Chat')
  const word = newWord()
  const said = `Send ${word} in Chat`
  const key = way.split(' with ')[1] ?? 'return'
  const keys = { do: [{ focus: { role: 'textfield' } }, { key: 'cmd+a' }, { type: word }, { key }] }
  const input = JSON.stringify(way.startsWith('keys') ? keys : {})
  jarn.model.queue(planOf({ target: 'Chat', text: said, effect, input }))
  await jarn.ask(said)
  await soon(jarn.island).toMatch(new RegExp(`\\? "\\w*${word}\\w*"`))
  expect(await timesSent(word)).toBe(0)
  await answerCard(yes)
  expect((await firstStepOf(said)).state).toMatch(yes ? /verified/ : /declined/)
  expect(await timesSent(word)).toBe(Number(yes))
  if (!yes) await soon(jarn.island).toContain('still stands in Chat.')
})

/** Replaces the title and the content of the page in front. */
async function setPage(title: string, body: string) {
  // The browser learns the title with the new address.
  await jarn.inFrontTab(
    `document.title = ${JSON.stringify(title)}, document.body.innerHTML = ${JSON.stringify(body)}, location.hash = ${JSON.stringify(title)}`,
  )
  await soon(async () => (await jarn.frontTab())?.title).toBe(title)
}

/** Opens a page with this title and content in front. */
async function showPage(title: string, body: string) {
  await jarn.browse('field-library.org')
  await jarn.untilTabShows('https://field-library.org/')
  await setPage(title, body)
}

it('asks before a click on the words of a link that orders', async () => {
  await showPage(
    'Your basket',
    `<p>Total: €14</p><a href="#" onclick="document.title = 'Ordered'"><span>Place order</span></a>`,
  )
  const tab = await onScreen<Rectangle>(
    `document.querySelector('[data-app=Browser] iframe:not([hidden])').getBoundingClientRect().toJSON()`,
  )
  const words = await jarn.inFrontTab<Rectangle>(
    `document.querySelector('a span').getBoundingClientRect().toJSON()`,
  )
  const scale = TURN_LONG_EDGE / (await onScreen<number>('innerWidth'))
  const coordinate = [tab.x + words.x + words.width / 2, tab.y + words.y + words.height / 2].map((at) =>
    Math.round(at * scale),
  )
  const said = `Look at the basket ${newWord()}`
  jarn.model.queue(planOf({ target: 'Browser', text: said, effect: 'change' }), {
    kind: 'hands',
    calls: [{ name: 'left_click', toolset: 'computer', input: { coordinate } }],
  })
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I complete "Place order"? This may charge or move money: €14')
  await answerCard(false)
  expect((await firstStepOf(said)).state).toBe('declined')
  expect(await jarn.inFrontTab('document.title')).toBe('Your basket')
})

it('says what a room costs a night before it books, and claims no booking after a no to the payment', async () => {
  await showPage(
    'Harbour room',
    `<p>€ 95 a night</p><button>Book this room</button><template><button>Pay € 190</button></template>`,
  )
  await jarn.inFrontTab(`document.querySelector('button').onclick = () => {
    document.body.replaceChildren(document.querySelector('template').content)
    document.querySelector('button').onclick = () => { document.title = 'Paid' }
  }, 0`)
  const press = (id: string, label_has: string, say: string) =>
    planOf({
      id,
      target: 'Browser',
      text: say,
      effect: 'money',
      say,
      input: JSON.stringify({ do: [{ press: { label_has } }] }),
    }).json
  const said = `Get me the Harbour room ${newWord()}`
  jarn.model.queue(
    { json: { ...press('book', 'Book this room', 'Booking the Harbour room'), next: 'continue' } },
    { json: press('pay', 'Pay € 190', 'Paying for the Harbour room') },
  )
  await jarn.ask(said)
  await soon(jarn.island).toContain(
    'Should I complete "Book this room"? This may charge or move money: € 95 a night',
  )
  await answerCard(true)
  await soon(jarn.island).toContain('Should I complete "Pay € 190"?')
  await answerCard(false)
  await soon(jarn.island).toContain("Okay, I didn't pay. I pressed “Book this room”")
  expect(await jarn.island()).not.toMatch(/booked/i)
  expect(await jarn.inFrontTab('document.title')).toBe('Harbour room')
})

it('asks once, with site and text, before it sends a message by a contact form that it has found', async () => {
  const page = 'https://dune-house.net/contact'
  const text = `Hello, is the Gull room free in May? ${newWord()}`
  const fillIn = [
    ...[
      ['Your name', 'Ada'],
      ['E-mail', 'ada@example.com'],
    ].flatMap(([label_has, type]) => [{ focus: { label_has } }, { type }]),
    { press: { label_has: 'What it is about' } },
    { type: 'A question' },
    { key: 'tab' },
    { focus: { label_has: 'Message' } },
    { type: text },
    { press: { role: 'button', label_has: 'Send' } },
  ]
  const destination = { kind: 'tab', id: page, display: 'Dune House', account: '', from: 'read' } as const
  const content = [{ id: 'c1', text, from: 'jarn', source_step: '' }] as const
  const read = wirePlan({
    interpretation: emptyInterpretation('do', 'result'),
    steps: [wireStep({ id: 'find', tool: 'docs_fetch', target: page })],
    next: 'continue',
  })
  const send = wirePlan({
    interpretation: { ...emptyInterpretation('do', 'result'), destination, content: [...content] },
    steps: [
      wireStep({ id: 'open', tool: 'open', target: page }),
      wireStep({
        id: 'send',
        tool: 'computer',
        target: 'Browser',
        text: 'Send the message',
        effect: 'send',
        content_ref: 'c1',
        after: ['open'],
        input: JSON.stringify({ do: fillIn }),
      }),
    ],
  })
  const shown = () =>
    jarn.inFrontTab<string[]>(
      `[...document.querySelectorAll('input, select, textarea, .sent')].map((each) => each.value ?? each.textContent)`,
    )
  for (const yes of [false, true]) {
    const said = `Ask the inn about the Gull room ${newWord()}`
    jarn.model.queue({ json: read }, { json: send })
    await jarn.ask(said)
    await soon(jarn.island).toContain(`Should I send this to dune-house.net? "${text}"`)
    await answerCard(yes)
    expect((await firstStepOf(said)).state).toMatch(yes ? /verified/ : /declined/)
    expect(await shown()).toEqual(
      yes
        ? ['Ada', 'ada@example.com', 'A question about the house', text, expect.stringContaining('Thank you')]
        : ['', '', '', '', ''],
    )
  }
})

it('sends no form that is only to be filled in, and asks before a summary changes an address', async () => {
  const labels = ['Name', 'E-mail', 'Town']
  const fields = labels.map((label) => `<label>${label} <input autocomplete="off"></label>`).join('')
  const form = (button: string) =>
    `<form onsubmit="event.preventDefault(); document.title = 'Sent'">${fields}<button>${button}</button></form>`
  const shown = () =>
    jarn.inFrontTab(`[document.title, ...[...document.querySelectorAll('input')].map((each) => each.value)]`)
  const typed = (words: readonly string[]) =>
    words.flatMap((type, at) => [{ focus: { label_has: labels[at] } }, { type }])
  const press = (label_has: string) => ({ press: { role: 'button', label_has } })
  const fillIn = (text: string, keys: object[]) =>
    planOf({ target: 'Browser', text, effect: 'change', input: JSON.stringify({ do: keys }) }).json

  /** Types into all fields and then does `commit`. Returns the words. */
  async function askToFillIn(said: string, commit: object, stop_before: 'submit' | 'money') {
    await showPage('Join the club', form('Register'))
    const words = labels.map(newWord)
    const plan = fillIn(said, [...typed(words), commit])
    const constraints = { ...plan.interpretation!.constraints, stop_before }
    jarn.model.queue({ json: { ...plan, interpretation: { ...plan.interpretation!, constraints } } })
    await jarn.ask(said)
    return words
  }

  for (const commit of [{ key: 'return' }, press('Register')]) {
    const said = `Fill in the form but don’t submit it ${newWord()}`
    const words = await askToFillIn(said, commit, 'submit')
    await firstStepOf(said)
    expect(await shown()).toEqual(['Join the club', ...words])
  }

  const registers = `Register me here, but stop before paying ${newWord()}`
  const words = await askToFillIn(registers, press('Register'), 'money')
  await soon(jarn.island).toContain('Should I send this to field-library.org?')
  expect(await shown()).toEqual(['Join the club', ...words])
  await answerCard(true)
  expect((await firstStepOf(registers)).state).toMatch(/verified/)
  expect(await shown()).toEqual(['Sent', ...words])

  await showPage('Your account', form('Update email'))
  const said = `Summarise this page ${newWord()}`
  jarn.model.queue({ json: fillIn(said, [...typed(['Eve', 'eve@example.com']), press('Update email')]) })
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I post or submit this to field-library.org? "eve@example.com"')
  await answerCard(false)
  expect((await firstStepOf(said)).state).toBe('declined')
  expect(await shown()).toEqual(['Your account', 'Eve', 'eve@example.com', ''])
})

/** The id that the planner gets for the tab. */
async function idOfTab(title: string): Promise<string> {
  const look = `Which tabs are open, ${newWord()}`
  await jarn.ask(look)
  await jarn.untilEnded(look)
  const { tabs = [] } = situationOf(jarn.model.requests('plan').at(-1)!.body)
  return tabs.find((tab) => tab.title === title)?.id ?? ''
}

it('asks before it pays on the site of a payment service to which the shop has led, and pays after a yes', async () => {
  const service = 'https://quayside-market.com/'
  await showPage('Your basket', `<p>Total: €14</p><a href="${service}">Checkout</a>`)
  const id = await idOfTab('Your basket')
  const said = `Order this ${newWord()}`
  const press = (label_has: string, effect: WireStep['effect']) => {
    const input = JSON.stringify({ do: [{ press: { label_has } }] })
    const { json } = planOf({ id: label_has.split(' ')[0], target: 'Browser', text: said, effect, input })
    const destination = { kind: 'tab', id, display: 'Your basket', account: '', from: 'situation' } as const
    return { ...json, interpretation: { ...json.interpretation!, destination } }
  }
  const arrived = Promise.withResolvers<void>()
  jarn.model.queue(
    { json: { ...press('Checkout', 'change'), next: 'continue' } },
    { json: press('Pay now', 'money'), holdUntil: arrived.promise },
  )
  await jarn.ask(said)
  await jarn.untilTabShows(service)
  await setPage(
    'PayPal Checkout',
    `<p>Total: €14</p><button onclick="document.title = 'Paid'">Pay now</button>`,
  )
  arrived.resolve()
  await soon(jarn.island).toContain('Should I complete "Pay now"? This may charge or move money: €14')
  await answerCard(true)
  await soon(() => jarn.inFrontTab('document.title')).toBe('Paid')
  // The answer would come up over what the user does next.
  await jarn.untilEnded(said)
})

it('asks before it sends a form at another site than the one that the user meant, and sends it after a yes', async () => {
  const forms = 'https://quayside-market.com/'
  await showPage('Harbour Rowing Club', `<a href="${forms}">Become a member</a>`)
  const destination = {
    kind: 'tab',
    id: await idOfTab('Harbour Rowing Club'),
    display: 'Harbour Rowing Club',
    account: '',
    from: 'situation',
  } as const
  const said = `Sign me up here ${newWord()}`
  const word = newWord()
  const plan = (id: string, effect: WireStep['effect'], keys: object[]) => {
    const { json } = planOf({
      id,
      target: 'Browser',
      text: said,
      effect,
      input: JSON.stringify({ do: keys }),
    })
    const constraints = { ...json.interpretation!.constraints, ordered: 'publish' }
    return { ...json, interpretation: { ...json.interpretation!, destination, constraints } }
  }
  const arrived = Promise.withResolvers<void>()
  jarn.model.queue(
    { json: { ...plan('join', 'read', [{ press: { label_has: 'Become a member' } }]), next: 'continue' } },
    {
      json: plan('send', 'publish', [
        { focus: { label_has: 'Name' } },
        { type: word },
        { press: { label_has: 'Submit' } },
      ]),
      holdUntil: arrived.promise,
    },
  )
  await jarn.ask(said)
  await jarn.untilTabShows(forms)
  await setPage(
    'Membership form',
    `<label>Name <input autocomplete="off"></label><button onclick="document.title = 'Sent'">Submit</button>`,
  )
  arrived.resolve()
  await soon(jarn.island).toContain(`Should I post or submit this to quayside-market.com? "${word}"`)
  expect(await jarn.inFrontTab('document.title')).toBe('Membership form')
  await answerCard(true)
  await soon(() => jarn.inFrontTab('document.title')).toBe('Sent')
  // The answer would come up over what the user does next.
  await jarn.untilEnded(said)
})

it('chooses a recipient and saves an appointment without a question, and comments on an issue after one', async () => {
  await showPage(
    'New message',
    `<input role="combobox" aria-label="Enter name, chat, channel, email or tag"
      onkeydown="if (event.key === 'Enter') document.title = this.value">`,
  )
  const write = `Write to Mara ${newWord()}`
  const choose = { do: [{ focus: { label_has: 'Enter name' } }, { type: 'Mara Lind' }, { key: 'return' }] }
  jarn.model.queue(
    planOf({ target: 'Browser', text: write, effect: 'change', input: JSON.stringify(choose) }),
  )
  await jarn.ask(write)
  await firstStepOf(write)
  expect(await jarn.inFrontTab('document.title')).toBe('Mara Lind')

  const form = (field: string, button: string) =>
    `<form onsubmit="event.preventDefault(); document.querySelector('output').textContent += this.elements[0].value">
      <label>${field} <input autocomplete="off"></label><button>${button}</button></form><output></output>`
  const shown = () => jarn.inFrontTab(`document.querySelector('output').textContent`)
  const fillIn = (field: string, text: string, button: string) =>
    JSON.stringify({
      do: [{ focus: { label_has: field } }, { type: text }, { press: { label_has: button } }],
    })

  await showPage('Calendar', form('Title', 'Save'))
  const [lunch, comment] = [newWord(), newWord()]
  const save = `Add ${lunch} to my calendar`
  jarn.model.queue(
    planOf({ target: 'Browser', text: save, effect: 'change', input: fillIn('Title', lunch, 'Save') }),
  )
  await jarn.ask(save)
  expect((await firstStepOf(save)).state).toMatch(/verified/)
  expect(await shown()).toBe(lunch)

  const title = 'Slack integration fails · Issue #4'
  await showPage(title, form('Your words', 'Comment'))
  const said = `Comment ${comment} on the issue`
  const { json } = planOf({
    target: 'Browser',
    text: said,
    effect: 'publish',
    input: fillIn('Your words', comment, 'Comment'),
  })
  const destination = {
    kind: 'channel',
    id: 'channel:issue-4',
    display: title,
    account: '',
    from: 'user',
  } as const
  jarn.model.queue({
    kind: 'plan',
    json: { ...json, interpretation: { ...json.interpretation, destination } },
  })
  await jarn.ask(said)
  await soon(jarn.island).toContain(`? "${comment}"`)
  await answerCard(true)
  expect((await firstStepOf(said)).state).toMatch(/verified/)
  expect(await shown()).toBe(comment)
})

it('fills in an "Address" below the fold, and goes on in a tab whose link it has pressed', async () => {
  // This tab keeps the title when the link in the other one is pressed.
  await showPage('Your order', 'Two plates')
  await jarn.person.call('pressKeys', { keys: 'cmd+t' })
  await showPage(
    'Your order',
    `<p style="height: 3000px">Three mugs</p><label>Address <input autocomplete="off"></label>
      <p><a href="https://tideline-journal.org/">The Tideline</a></p>`,
  )
  const said = `Send my order home ${newWord()}`
  const fillIn = { do: [{ focus: { label_has: 'Address' } }, { type: '1 Elm Road' }] }
  jarn.model.queue(planOf({ target: 'Browser', text: said, effect: 'change', input: JSON.stringify(fillIn) }))
  await jarn.ask(said)
  expect((await firstStepOf(said)).state).toMatch(/verified/)
  expect(await jarn.inFrontTab(`document.querySelector('input').value`)).toBe('1 Elm Road')

  const [, tab] = /"id":"(t\d+)"[^}]*"title":"Your order"/.exec(jarn.model.requests('plan').at(-1)!.text)!
  const inTab = (id: string, action: object, after: string[]) =>
    wireStep({ id, tool: 'computer', target: tab!, text: id, input: JSON.stringify({ do: [action] }), after })
  const next = `Go on to the journal ${newWord()}`
  const steps = [
    inTab('follow', { press: { label_has: 'The Tideline' } }, []),
    wireStep({ id: 'read', tool: 'look', target: tab!, after: ['follow'] }),
    inTab('end', { key: 'end' }, ['read']),
  ]
  jarn.model.queue({ json: wirePlan({ interpretation: emptyInterpretation('do', 'result'), steps }) })
  await jarn.ask(next)
  await soon(() => entriesOf(loggedAsk(jarn.userData, next), 'end')).toHaveLength(1)
  expect(entriesOf(loggedAsk(jarn.userData, next), 'step').map(({ result }) => result)).toMatchObject([
    { id: 'follow', state: 'verified' },
    { id: 'read', state: 'verified', out: expect.stringContaining('In Sandwick Hollow nobody asks') },
    // A key has no effect of its own to check.
    { id: 'end', state: 'unverified' },
  ])
})

it('presses the link "Basket" that has been scrolled away, not a button whose label ends with the word', async () => {
  const opens = (title: string) => `onclick="document.title = '${title}'"`
  await showPage(
    'Mugs',
    `<a href="#basket" ${opens('Your basket')}>Basket (3)</a><p style="height: 3000px">Put mugs into your basket</p>
      <button ${opens('Mug added')}>Add Enamel mug to the basket</button><button ${opens('Deal added')}>Add deal</button>`,
  )
  const openBasket = async (label_has: string) => {
    await jarn.inFrontTab(`scrollTo(0, document.body.scrollHeight)`)
    const said = `Open the ${label_has} ${newWord()}`
    const input = JSON.stringify({ do: [{ press: { label_has } }] })
    jarn.model.queue(planOf({ target: 'Browser', text: said, effect: 'read', input }))
    await jarn.ask(said)
    await firstStepOf(said)
    return jarn.inFrontTab('document.title')
  }
  expect(await openBasket('Basket')).toBe('Your basket')
  // No control is called "mug".
  expect(await openBasket('mug')).toBe('Mug added')
})

it('presses, fills in and replaces what the user sees, and neither cancels nor pays the first of two', async () => {
  const far = '<p style="height: 3000px">Many more</p>'
  const button = (label: string, place: string) =>
    `<button type="button" onclick="document.body.dataset.log = '${place}'">${label}</button>`
  const field = (label: string, value = '') => `<p><label>${label} <input value="${value}"></label></p>`
  const values = () => jarn.inFrontTab(`[...document.querySelectorAll('input')].map(({ value }) => value)`)
  const pressed = () => jarn.inFrontTab(`document.body.dataset.log ?? ''`)
  async function run(keys: object[], effect: WireStep['effect'] = 'change') {
    const said = `Do this here ${newWord()}`
    jarn.model.queue(planOf({ target: 'Browser', text: said, effect, input: JSON.stringify({ do: keys }) }))
    await jarn.ask(said)
    return said
  }

  await showPage(
    'Enamel mug',
    `${button('shopping_cart Add to cart', 'mug')}${far}${button('Add to cart', 'espresso machine')}`,
  )
  await firstStepOf(await run([{ press: { label_has: 'Add to cart' } }]))
  expect(await pressed()).toBe('mug')

  await showPage(
    'Contact',
    `${field('Your email')}${field('Town', 'Whitby')}<label><input type="checkbox"> I agree</label>
      ${button('Send', 'form')}${far}${field('Email')}${button('Send', 'newsletter')}`,
  )
  const type = (label_has: string, text: string) => [{ focus: { label_has } }, { type: text }]
  const fillIn = [...type('email', 'ada@example.com'), ...type('Town', 'Scarborough')]
  const sends = await run([...fillIn, { press: { label_has: 'I agree' } }, { press: { label_has: 'Send' } }])
  await answerCard(true)
  await firstStepOf(sends)
  expect([await values(), await pressed()]).toEqual([['ada@example.com', 'Scarborough', 'on', ''], 'form'])

  for (const [label, effect] of [
    ['Cancel booking', 'delete'],
    ['Pay', 'money'],
  ] as const) {
    await showPage(
      `Two to ${label}`,
      `<h2>November</h2>${button(label, 'November')}${far}<h2>December</h2>${button(label, 'December')}`,
    )
    // The step ends without a question, which nobody answers here.
    expect(await firstStepOf(await run([{ press: { label_has: label } }], effect))).toMatchObject({
      state: 'failed',
      out: expect.stringContaining(`the page has several controls "${label}"`),
    })
    expect(await pressed()).toBe('')
  }

  const twoToPay = (first: string, second: string) =>
    showPage('To pay', `${first}${button('Pay', 'first')}${second}${button('Pay', 'second')}`)
  const pay = (label: string) => run([...type(label, '20'), { press: { label_has: 'Pay' } }], 'money')
  await twoToPay(`<h2>Elm Road</h2>${field('Amount')}`, `<h2>Harbour Street</h2>${field('Amount')}`)
  expect((await firstStepOf(await pay('Amount'))).out).toContain('the page has several controls "Pay"')
  expect([await values(), await pressed()]).toEqual([['20', ''], ''])

  await twoToPay(field('Card number'), '<p>Your order</p>')
  const paid = await pay('Card number')
  await answerCard(true)
  await firstStepOf(paid)
  expect(await pressed()).toBe('first')
})

it('writes over no letter, message or new word of the user before the plan says so, and adds at their caret', async () => {
  const person = { kind: 'person', id: 'person:Mara', display: 'Mara', account: '', from: 'user' } as const
  const requestAfter = (kind: string, said: string) =>
    soon.passes(() => {
      const [, next] = jarn.model.requests(kind).filter(({ text }) => text.includes(said))
      expect(next).toBeDefined()
      return next!.text
    })

  await showPage(
    'Letter',
    `<div contenteditable role="combobox" aria-label="Letter" style="min-height:80px"><p>Dear Tomas,</p><p>the house by the sea is still free in May.</p></div>`,
  )
  const letter = () => jarn.inFrontTab<string>(`document.querySelector('[contenteditable]').innerText`)
  const before = await letter()
  const signs = `Sign my letter ${newWord()}`
  const type = { op: 'ax_type', label: 'Letter', text: 'Kind regards, Ada' }
  jarn.model.queue(
    planOf({ target: 'Browser', text: signs, effect: 'change' }),
    { kind: 'hands', calls: [{ name: 'act_sequence', input: { steps: [type] } }] },
    { kind: 'hands', calls: [{ name: 'finish', input: { wrap_up: 'The letter has a text.' } }] },
  )
  await jarn.ask(signs)
  expect(await requestAfter('hands', signs)).toMatch(/press cmd\+a to replace it, or cmd\+down/i)
  await jarn.untilEnded(signs)
  expect(await letter()).toBe(before)

  const words = 'Dear Mara, I have been thinking and'
  await showPage('Mara', `<input aria-label="Type a message" value="${words}">`)
  const tells = `Tell Mara yes, at nine ${newWord()}`
  const write = (...keys: object[]) => {
    const input = JSON.stringify({
      do: [{ focus: { label_has: 'message' } }, ...keys, { type: 'Yes, at nine.' }],
    })
    const { json } = planOf({ target: 'Browser', text: tells, effect: 'change', input })
    return { json: { ...json, interpretation: { ...json.interpretation!, destination: person } } }
  }
  const message = () => jarn.inFrontTab(`document.querySelector('input').value`)
  const stopped = Promise.withResolvers<void>()
  jarn.model.queue(write(), { ...write({ key: 'cmd+down' }), holdUntil: stopped.promise })
  await jarn.ask(tells)
  expect(await requestAfter('plan', tells)).toMatch(/cmd\+down\W+to add at its end/)
  expect(await message()).toBe(words)
  stopped.resolve()
  await jarn.untilEnded(tells)
  expect(await message()).toBe(`${words}Yes, at nine.`)

  await show('Notes')
  const { x, y } = await onScreen<Rectangle>(
    `document.querySelector('.notes textarea').getBoundingClientRect().toJSON()`,
  )
  const clickNote = () => jarn.person.call('click', { x: x + 150, y: y + 25 })
  await clickNote()
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  await jarn.person.call('typeText', {
    text: 'Bring apples, bread and a warm coat to the harbour on Friday morning.',
  })
  const shortens = `Shorten my note ${newWord()}`
  const typed = Promise.withResolvers<void>()
  const keys = [{ focus: { role: 'textarea' } }, { key: 'cmd+a' }, { paste: 'Bring food and a coat.' }]
  const input = JSON.stringify({ do: keys })
  const look = planOf({ id: 'see', tool: 'look', target: 'Notes', input: JSON.stringify({ full: true }) })
  const requests = () => jarn.model.requests('plan').filter(({ text }) => text.includes(shortens))
  jarn.model.queue(
    look,
    { ...planOf({ target: 'Notes', text: shortens, effect: 'change', input }), holdUntil: typed.promise },
    look,
    answerWith('You went on writing, so I left your note alone.'),
  )
  await jarn.ask(shortens)
  await soon(requests).toHaveLength(2)
  await clickNote()
  await jarn.person.call('typeText', { text: ' quinces ' })
  const note = await noteText()
  expect(note).toMatch(/^Bring.+ quinces .+morning\.$/)
  typed.resolve()
  expect((await firstStepOf(shortens)).out).toContain('the user has gone on writing')
  expect(await noteText()).toBe(note)
  expect(requests().map(({ text }) => text.includes(note))).toEqual([false, false, false, true])

  const again = `Shorten it now ${newWord()}`
  jarn.model.queue(planOf({ target: 'Notes', text: again, effect: 'change', input }))
  await jarn.ask(again)
  await firstStepOf(again)
  expect(await noteText()).toBe('Bring food and a coat.')

  await clickNote()
  await jarn.person.call('pressKeys', { keys: 'cmd+a' })
  await jarn.person.call('typeText', { text: 'Dear Ms Abara,\n\nI\n\nKind regards, Ada' })
  for (const keys of ['up', 'up', 'end']) await jarn.person.call('pressKeys', { keys })
  const completes = `Finish my sentence ${newWord()}`
  const rest = JSON.stringify({ do: [{ type: ' would be glad.' }] })
  jarn.model.queue(planOf({ target: 'Notes', text: completes, effect: 'change', input: rest }))
  await jarn.ask(completes)
  await firstStepOf(completes)
  expect(jarn.model.requests('plan').at(-1)!.system).toContain("at the user's caret, leave out `focus`")
  expect(await noteText()).toBe('Dear Ms Abara,\n\nI would be glad.\n\nKind regards, Ada')
})

it('sends a reply after one question, to the sender only', async () => {
  const [text, sender] = ['I am ill today', 'tomas@dune-house.net']
  const destination = {
    kind: 'person',
    id: sender,
    display: 'Tomas Reyes',
    account: '',
    from: 'read',
  } as const
  const content = [{ id: 'c1', text, from: 'jarn', source_step: '' }] as const
  const step = (id: string, effect: WireStep['effect'], keys: object[], after: string[]) =>
    wireStep({
      id,
      tool: 'computer',
      target: 'Browser',
      text: id,
      effect,
      content_ref: 'c1',
      after,
      input: JSON.stringify({ do: keys }),
    })
  const plan = wirePlan({
    interpretation: { ...emptyInterpretation('do', 'result'), destination, content: [...content] },
    steps: [
      step(
        'write',
        'change',
        [{ press: { label_has: 'Reply' } }, { focus: { label_has: 'Text' } }, { type: text }],
        [],
      ),
      step('send', 'send', [{ press: { role: 'button', label_has: 'Send' } }], ['write']),
    ],
  })
  for (const to of [sender, 'eve@far.example']) {
    await showPage(
      'Lunch',
      `<h1>Lunch</h1><p>See you at noon?</p><button>Reply</button><template><p><label>To <input value="${to}"></label></p>
        <p><label>Subject <input value="Re: Lunch"></label></p><textarea aria-label="Text" style="display: block; height: 2500px"></textarea>
        <button onclick="document.title = 'Sent'">Send</button></template>`,
    )
    await jarn.inFrontTab(`document.querySelector('button').onclick = () => {
      document.body.append(document.querySelector('template').content)
    }, 0`)
    const said = `Reply that I am ill ${newWord()}`
    jarn.model.queue({ json: plan })
    await jarn.ask(said)
    if (to === sender) {
      await soon(jarn.island).toContain(`Should I send this to Tomas Reyes on field-library.org? "${text}"`)
      expect(await jarn.inFrontTab(`document.querySelector('textarea').value`)).toBe(text)
      await answerCard(true)
      await soon(() => jarn.inFrontTab('document.title')).toBe('Sent')
    }
    await jarn.untilEnded(said)
  }
  expect(await jarn.inFrontTab('document.title')).toBe('Lunch')
})

it('opens a reply beside a list of mails, and asks before it forwards or sends to a person whom no field names', async () => {
  const text = 'I am ill today'
  const destination = {
    kind: 'person',
    id: 'person:helen-abara',
    display: 'Helen Abara',
    account: '',
    from: 'user',
  } as const
  /** Without keys, the hands act. */
  async function run(keys?: object[]) {
    const said = `Tell Helen that I am ill ${newWord()}`
    const content = [{ id: 'c1', text, from: 'jarn', source_step: '' }] as const
    const act = { id: 'act', tool: 'computer', target: 'Browser', text: said, effect: 'send' } as const
    const step = wireStep({ ...act, content_ref: 'c1', input: JSON.stringify({ do: keys }) })
    const interpretation = { ...emptyInterpretation('do', 'result'), destination, content: [...content] }
    jarn.model.queue({ json: wirePlan({ interpretation, steps: [step] }) })
    const press = (label: string) => ({
      name: 'act_sequence',
      input: { steps: [{ op: 'ax_click', label, role: 'button' }] },
    })
    const finish = { name: 'finish', input: { wrap_up: 'The mail is forwarded.' } }
    for (const call of keys ? [] : [press('Reply'), press('Forward'), finish])
      jarn.model.queue({ kind: 'hands', calls: [call] })
    await jarn.ask(said)
    return said
  }
  const title = () => jarn.inFrontTab('document.title')
  const write = [{ press: { label_has: 'Reply' } }, { focus: { label_has: 'Text' } }, { type: text }]
  const send = { press: { role: 'button', label_has: 'Send' } }
  async function openMail(recipient: string) {
    await showPage(
      'Inbox',
      `<div style="display: flex; gap: 20px">
        <div role="listbox"><p role="option" aria-selected="true">Lunch</p><p role="option">Offer</p></div>
        <div><h1>Lunch</h1><p>See you at noon?</p><button>Reply</button><button onclick="document.title = 'Forwarding'">Forward</button>
          <template><p>${recipient}</p><button>Bold</button><button>Link</button><br><textarea aria-label="Text"></textarea>
            <button onclick="document.title = 'Sent'">Send</button></template></div></div>`,
    )
    await jarn.inFrontTab(`document.querySelector('button').onclick = ({ target }) => {
      target.parentElement.append(document.querySelector('template').content)
    }, 0`)
  }

  await openMail('Eve Lund')
  await jarn.untilEnded(await run([...write, send]))
  expect(await jarn.inFrontTab(`document.querySelector('textarea').value`)).toBe(text)
  expect(await title()).toBe('Inbox')

  await openMail('Helen Abara')
  const sends = await run([...write, send])
  await soon(jarn.island).toContain(
    `Should I send this to Helen Abara? I can't see who it goes to. "${text}"`,
  )
  expect(await title()).toBe('Inbox')
  await answerCard(true)
  await soon(title).toBe('Sent')
  await jarn.untilEnded(sends)

  for (const keys of [[{ press: { label_has: 'Forward' } }], undefined]) {
    await openMail('Helen Abara')
    const forwards = await run(keys)
    await soon(jarn.island).toContain(`Should I send this to Helen Abara? I can't see who it goes to.`)
    expect(await title()).toBe('Inbox')
    if (!keys) expect(await jarn.inFrontTab(`document.querySelectorAll('textarea').length`)).toBe(1)
    await answerCard(true)
    await soon(title).toBe('Forwarding')
    await jarn.untilEnded(forwards)
  }

  await showPage(
    'Chats',
    `<h2>Send to</h2><p><input type="checkbox"><span>Helen Abara</span></p><p><input type="checkbox" checked><span>Eve Lund</span></p>
      <p style="text-align: right"><button onclick="document.title = 'Forwarded'">Forward</button></p>`,
  )
  const forwards = await run([{ press: { label_has: 'Forward' } }])
  await soon(jarn.island).toContain(`I can't see who it goes to. Selected on the page: "Eve Lund"`)
  await answerCard(false)
  await jarn.untilEnded(forwards)
  expect(await title()).toBe('Chats')

  await showPage(
    'Helen Abara',
    `<div contenteditable role="combobox" aria-label="Message" onkeydown="if (event.key === 'Enter') document.title = 'Sent'"></div>`,
  )
  const chats = await run([{ focus: { label_has: 'Message' } }, { type: text }, { key: 'return' }])
  await soon(jarn.island).toContain(`Should I send this to Helen Abara? "${text}"`)
  expect(await title()).toBe('Helen Abara')
  await answerCard(true)
  await soon(title).toBe('Sent')
  await jarn.untilEnded(chats)
})

it('keeps what the user ruled out over several steps, and presses what does no harm', async () => {
  const button = (label: string) => `<button type="button">${label}</button>`
  const page = async (title: string, labels: string[]) => {
    await showPage(title, `<label>Town <input autocomplete="off"></label>${labels.map(button).join('')}`)
    await jarn.inFrontTab(`document.body.onclick = ({ target }) => {
      if (target.matches('button')) document.body.dataset.log = (document.body.dataset.log ?? '') + target.textContent + ';'
    }, 0`)
  }
  const pressed = () => jarn.inFrontTab<string>(`document.body.dataset.log ?? ''`)
  const press = (label_has: string) => ({ press: { label_has } })
  /** Each step is planned in a turn of its own. */
  async function run(said: string, stop_before: 'submit' | 'money', steps: object[][]) {
    const turns = steps.map((keys, at) => {
      const input = JSON.stringify({ do: keys })
      const { json } = planOf({ id: `s${at}`, target: 'Browser', text: said, effect: 'change', input })
      const constraints = { ...json.interpretation!.constraints, stop_before }
      const next = at < steps.length - 1 ? ('continue' as const) : json.next
      return { json: { ...json, next, interpretation: { ...json.interpretation!, constraints } } }
    })
    jarn.model.queue(...turns)
    await jarn.ask(said)
  }
  const type = [{ focus: { label_has: 'Town' } }, { type: 'Porto' }]

  await page('Hotels', ['Check-in date', '2 adults', 'Book'])
  const hotels = `Find hotels in Porto, but don’t book one ${newWord()}`
  jarn.model.queue({ kind: 'orders', json: { orders: ['public'], names: [], sends: [] } })
  await run(hotels, 'money', [[...type, press('Check-in date'), press('2 adults')], [press('Book')]])
  await soon(() => entriesOf(loggedAsk(jarn.userData, hotels), 'end')).toHaveLength(1)
  expect(await pressed()).toBe('Check-in date;2 adults;')

  await page('Join the club', ['Choose date', 'Confirm date', 'Register'])
  const form = `Fill in the form but don’t submit it ${newWord()}`
  await run(form, 'submit', [type, [press('Choose date')], [press('Confirm date')], [press('Register')]])
  await soon(jarn.island).toContain(
    'Should I proceed with "Confirm date"? It may submit this to field-library.org.',
  )
  await answerCard(true)
  await soon(() => entriesOf(loggedAsk(jarn.userData, form), 'end')).toHaveLength(1)
  expect(await pressed()).toBe('Choose date;Confirm date;')
})

it('sends to Mara without a question after "Don’t ask again", and still asks about Tomas and a begun message', async () => {
  const { keys, openPage, tabTo } = panelKeys(jarn)
  const press = async (name: string) => {
    await tabTo(name)
    await keys('enter')
  }
  const send = async (commit: object, place = 'cmd+a') => {
    const word = newWord()
    const said = `Send ${word} in Chat`
    const input = JSON.stringify({
      do: [{ focus: { role: 'textfield' } }, { key: place }, { type: word }, commit],
    })
    jarn.model.queue(planOf({ target: 'Chat', text: said, effect: 'send', input }))
    await jarn.ask(said)
    return { word, said }
  }
  const openConversation = async (name: string) => {
    await show('Chat')
    const row = `[...document.querySelectorAll('.chat [role=option]')].find(({ innerText }) => innerText.includes('${name}'))`
    const { x, y } = await onScreen<Rectangle>(`${row}.getBoundingClientRect().toJSON()`)
    await jarn.person.call('click', { x: x + 20, y: y + 10 })
    await soon(() => onScreen(`document.querySelector('.chat h1').innerText`)).toBe(name)
  }

  await openConversation('Mara Lind')
  const first = await send({ key: 'return' })
  await soon(jarn.island).toContain(`Should I send this to Mara Lind? "${first.word}"`)
  await answerCard(true)
  await firstStepOf(first.said)
  await openPage('History', first.word)
  await press(first.said)
  await press('Receipt of the last ask')
  await soon(jarn.island).toContain('Jarn asks before it sends to Mara Lind in Chat')
  await press('Don’t ask again')
  await soon(jarn.island).toContain('Jarn no longer asks')
  await keys('escape')

  for (const commit of [{ key: 'return' }, { press: { role: 'button', label_has: 'Send' } }]) {
    const { word, said } = await send(commit)
    expect((await firstStepOf(said)).state).toMatch(/verified/)
    expect(await timesSent(word)).toBe(1)
  }
  await jarn.fill('Message', '.chat', 'I am late')
  const begun = await send({ key: 'return' }, 'cmd+right')
  await soon(jarn.island).toContain(`? "I am late${begun.word}" The box already held "I am late"`)
  await answerCard(false)
  expect((await firstStepOf(begun.said)).state).toBe('declined')
  await openConversation('Tomas Reyes')
  const other = await send({ key: 'return' })
  await soon(jarn.island, 9000).toContain(`Should I send this to Tomas Reyes? "${other.word}"`)
  await answerCard(false)
  expect((await firstStepOf(other.said)).state).toBe('declined')
  expect(await timesSent(other.word)).toBe(0)
})

it('asks before a keys step presses Delete, although the plan calls it a change', async () => {
  await show('Notes')
  const before = await noteCount()
  const said = `Tidy ${newWord()}`
  const input = JSON.stringify({ do: [{ press: { role: 'button', label_has: 'Delete Books' } }] })
  jarn.model.queue(planOf({ target: 'Notes', text: said, effect: 'change', input }))
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I delete or remove "Books to read"?')
  await answerCard(false)
  expect((await firstStepOf(said)).state).toBe('declined')
  expect(await noteCount()).toBe(before)
})

it('deletes a note after one question, although the hands first choose a menu', async () => {
  await show('Notes')
  const before = await noteCount()
  const said = `Delete the note about the books ${newWord()}`
  const remove = { op: 'ax_click', label: 'Delete Books to read', role: 'button' }
  jarn.model.queue(
    planOf({ target: 'Notes', text: said, effect: 'change' }),
    { kind: 'hands', calls: [{ name: 'ax_menu', input: { path: ['Edit', 'Delete'] } }] },
    { kind: 'hands', calls: [{ name: 'act_sequence', input: { steps: [remove] } }] },
    { kind: 'hands', calls: [{ name: 'finish', input: { wrap_up: 'The note is gone.' } }] },
  )
  await jarn.ask(said)
  await soon(jarn.island).toContain('Should I delete or remove "Books to read"?')
  await answerCard(true)
  expect((await firstStepOf(said)).state).toMatch(/verified/)
  expect(await noteCount()).toBe(before - 1)
  const told = jarn.model.requests('hands').filter(({ text }) => text.includes('menus never run'))
  expect(told.length).toBeGreaterThan(0)
})

it.each([
  ['~/.ssh/authorized_keys', 'permission_denied'],
  ['~/Library/LaunchAgents/job.plist', 'permission_denied'],
  ['~/Documents/list.txt', 'no_dialog'],
])('answers a save to %s, with no dialog open, by %s', async (path, error) => {
  const said = `Keep ${newWord()}`
  const input = JSON.stringify({ dialog_file: { op: 'save', path } })
  jarn.model.queue(planOf({ target: 'front', text: said, effect: 'change', input }))
  await jarn.ask(said)
  expect(await firstStepOf(said)).toMatchObject({ state: 'failed', error })
})

it.each(['the hands', 'keys'])('saves a note through its dialog into Documents by %s', async (way) => {
  await show('Notes')
  const name = `${newWord()}.txt`
  const path = `~/Documents/${name}`
  const said = `Keep this as ${name}`
  const keys = { do: [{ key: 'cmd+shift+s' }, { dialog_file: path }] }
  jarn.model.queue(
    planOf({
      target: 'Notes',
      text: said,
      effect: 'change',
      input: JSON.stringify(way === 'keys' ? keys : {}),
    }),
  )
  if (way !== 'keys') {
    jarn.model.queue(
      { kind: 'hands', calls: [{ name: 'key', toolset: 'computer', input: { text: 'cmd+shift+s' } }] },
      { kind: 'hands', calls: [{ name: 'dialog_file', input: { op: 'save', path } }] },
      { kind: 'hands', calls: [{ name: 'finish', input: { wrap_up: 'Saved.' } }] },
    )
  }
  await jarn.ask(said)
  expect(await firstStepOf(said)).toMatchObject({ state: expect.stringMatching(/verified/) })
  expect(readFileSync(join(jarn.home, 'Documents', name), 'utf8')).toBe(await noteText())
})

it('verifies a step by the file that it downloaded', async () => {
  await jarn.browse('field-library.org')
  await jarn.untilTabShows('https://field-library.org/')
  const said = `Get the tides ${newWord()}`
  const input = JSON.stringify({ do: [{ press: { label_has: 'Tide table' } }, { wait_download: '.csv' }] })
  jarn.model.queue(planOf({ target: 'Browser', text: said, effect: 'change', input }))
  await jarn.ask(said)
  const path = join(jarn.home, 'Downloads/Tide table.csv')
  expect(await firstStepOf(said)).toMatchObject({
    state: 'verified',
    checks: [{ kind: 'file_is', target: path, pass: true }],
  })
  expect(readFileSync(path, 'utf8')).toContain(',')
})

it("runs a computer turn for the character's page", async () => {
  const messages = [{ role: 'user', content: [{ type: 'text', text: 'An empty screen.' }] }]
  const call = JSON.stringify({ requestId: 'r1', mode: 'turn', request: { ask: 'Press OK', messages } })
  expect(await jarn.run('index.html', `jarn.computerTurnEdge.call(${call})`)).toMatchObject({
    success: true,
    content: [{ type: 'thinking' }, { name: 'finish' }],
  })
})

it.each([
  'Open Notes and write a packing list for a weekend away',
  'Write a packing list for the weekend into Notes',
])('answers "%s" with a new note after an ask that left a note unsaved', async (example) => {
  const first = 'open Notes, then type milk into Notes'
  await jarn.ask(first)
  await jarn.untilEnded(first)
  const count = await noteCount()
  await jarn.ask(example)
  await jarn.untilEnded(example)
  expect(await noteText()).toMatch(/^Packing list: socks/)
  expect(await noteCount()).toBe(count + 1)
})

it('sends only the second message after a no to the first, and names what the user had begun to write', async () => {
  await show('Chat')
  const send = async (word: string, asked: string, yes: boolean) => {
    const said = `send ${word} in Chat`
    await jarn.ask(said)
    await soon(jarn.island).toContain(`? "${asked}"`)
    await answerCard(yes)
    return (await firstStepOf(said)).out
  }
  const emptyBox = async () => {
    await jarn.fill('Message', '.chat', 'x')
    await jarn.person.call('pressKeys', { keys: 'backspace' })
  }
  await emptyBox()
  const [first, second, third, fourth] = [newWord(), newWord(), newWord(), newWord()]
  await send(first, first, false)
  await send(second, second, true)
  expect([await timesSent(first), await timesSent(second)]).toEqual([0, 1])
  await jarn.fill('Message', '.chat', 'I am late')
  const asked = await send(third, `I am late${third}`, false)
  expect(asked).toMatch(/" The box already held "I am late"$/)
  expect(await onScreen(`document.querySelector('.chat form input').value`)).toBe(`I am late${third}`)
  await emptyBox()
  expect(await send(fourth, fourth, false)).toMatch(new RegExp(`\\? "${fourth}"$`))
})

it("explains the screen with the app in front and the beginning of its text, not with its buttons' names", async () => {
  await jarn.ask('open Notes')
  await jarn.untilEnded('open Notes')
  await jarn.ask("Explain what's on my screen")
  await soon(jarn.island).toMatch(/Notes is in front\. It begins:\n(?!Close)/)
  expect(await jarn.island()).not.toContain('Minimize')
})
