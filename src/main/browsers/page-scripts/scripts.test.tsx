/*
 * Runs the built page scripts in iframes, and checks both their replies and what they did to the
 * page. A test loads markup with openPage and reads it with a digest. For an action it calls aim,
 * which reads the page at once and returns a function that acts later, so that the test can change
 * the page in between. The bridge scripts run directly, with a node id or a selector. Handlers in
 * the markup write to a log in the frame, which shows what events arrived.
 */
import { afterEach, describe, expect, it } from 'vitest'
import {
  buildClickNodeJs,
  buildFillNodeJs,
  buildFrameSnapshotJs,
  buildProbeNodeJs,
} from './bridge-scripts.ts'
import type { BrowserActRequest, FrameSnapshot, PageDigest } from './contract.ts'
import {
  browserActJs,
  identityGuardJs,
  PAGE_LINKS_JS,
  PAGE_READY_JS,
  PAGE_TEXT_JS,
  pageDigestJs,
} from './tab-scripts.ts'

afterEach(() => document.body.replaceChildren())

/** Loads the markup into a frame, so that each test has a document and a global object of its own. */
async function openPage(html: string) {
  // The fixed size decides what is in view: at a height of 600, a button with a top margin of
  // 2000px is below it.
  const frame = Object.assign(document.createElement('iframe'), { width: '800', height: '600' })
  // The log is a global of the frame and is declared before the markup, so inline handlers and
  // scripts can write to it from the start.
  frame.srcdoc = `<!doctype html><title>Inbox</title><script>var log = []</script>${html}`
  // The handler is set before the frame is attached, because attaching starts the load.
  await new Promise((loaded) => {
    frame.onload = loaded
    document.body.append(frame)
  })
  // Called through the frame's window, eval runs in the global scope of the frame, so a script
  // sees that page's document and location, and not those of the test.
  const evaluate = (script: string) => (frame.contentWindow as typeof window).eval(script)
  // Scripts answer with JSON text, so a property that is undefined in the page is absent from the
  // parsed reply.
  const run = (script: string) => JSON.parse(evaluate(script))
  const digest = (nonce = 'first-nonce'): PageDigest => run(pageDigestJs(nonce, 300))

  /** Reads the page now, and returns the action on the labelled control as the main process would send it later. */
  function aim(label: string, action: BrowserActRequest['action'], text?: string) {
    // This read happens when aim is called, not when the returned function runs. The action
    // therefore carries an id and a revision from before the test's change.
    const read = digest()
    // A label that the digest lacks throws here, before an action is built. Of two equal labels
    // the first is taken.
    const target = {
      id: read.controls.find((each) => each.label === label)!.id,
      document: read.revision.document,
    }
    // Each call uses the same old read, so a test may call the function twice with a change in
    // between, as the picker test does.
    return () => run(identityGuardJs(read, browserActJs({ target, action, text })))
  }
  return { evaluate, run, digest, aim, log: (): string[] => [...evaluate('log')] }
}

describe('the digest', () => {
  it('lists the controls that can be clicked, with their names and states', async () => {
    const page = await openPage(`
      <label>Name <input value="Ada"></label><input placeholder="Search" type="search">
      <label><input type="checkbox" checked> Gift</label>
      <select aria-label="Size"><option value="s">Small<option value="l" selected>Large</select>
      <a href="https://example.com/a"><img alt="Home" width="20" height="20"></a>
      <div><template shadowrootmode="open"><button><slot></slot></button></template><b>In shadow</b></div>
      <button disabled>Disabled</button><button hidden>Hidden</button><button style="visibility:hidden">Unseen</button>
      <p style="position:relative"><button>Covered</button><i style="position:absolute;inset:0"></i></p>
      <button style="margin-top:2000px">Below</button>`)
    // An array must match in length too, so these six entries also show that the disabled, hidden,
    // unseen, covered and far lower buttons are left out.
    expect(page.digest().controls).toMatchObject([
      { role: 'textbox', label: 'Name', value: 'Ada' },
      { role: 'searchbox', label: 'Search' },
      { role: 'checkbox', label: 'Gift', checked: true },
      { role: 'combobox', label: 'Size', value: 'Large' },
      { role: 'link', label: 'Home', url: 'https://example.com/a' },
      { role: 'button', label: 'In shadow' },
    ])
  })

  it('names fields by the text beside them, and lists what the page draws as a box or a button', async () => {
    const page =
      await openPage(`<style>.hidden { display: none } .flat { position: absolute; opacity: 0; width: 0 }
        .button { cursor: pointer }</style>
      <table><tr><td>Street<td><input><tr><td>City<td><input></table>
      <div><b>Country</b><select><option>Austria</select></div>
      <p>${'A paragraph names no field. '.repeat(4)}</p><input>
      <div contenteditable data-placeholder="Write a reply"></div>
      <label><input type="checkbox" class="flat"><i>☐</i> I accept the <a href="/terms">terms and conditions</a></label>
      <input type="checkbox" class="hidden" id="remember" checked><label for="remember">Remember me</label>
      <input type="file" class="hidden" id="photo"><label for="photo">Add a photo</label>
      <div class="button"><span>Add to cart</span></div><div class="button"><a href="/tea">Tea</a></div>
      <ul class="button"><li>Profile</li><li><button>★</button> Billing</li></ul>
      <div class="button"><button>Save</button></div>
      <div role="combobox" aria-label="Colour">Red<ul hidden><li>Blue</ul></div>`)
    // One column holds the text of a field or the state of a box. The operator ?? keeps an empty
    // string and false, so an empty field shows as '' and a button, which has neither, as
    // undefined. The row with Billing is listed beside its own star button, but the box around
    // Save adds no entry.
    expect(
      page.digest().controls.map(({ role, label, value, checked }) => [role, label, value ?? checked]),
    ).toEqual([
      ['textbox', 'Street', ''],
      ['textbox', 'City', ''],
      ['combobox', 'Country', 'Austria'],
      ['textbox', '', ''],
      ['textbox', 'Write a reply', ''],
      ['checkbox', '☐ I accept the terms and conditions', false],
      ['link', 'terms and conditions', undefined],
      ['checkbox', 'Remember me', true],
      ['button', 'Add a photo', undefined],
      ['button', 'Add to cart', undefined],
      ['link', 'Tea', undefined],
      ['listitem', 'Profile', undefined],
      ['listitem', '★ Billing', undefined],
      ['button', '★', undefined],
      ['button', 'Save', undefined],
      ['combobox', 'Colour', 'Red'],
    ])
    // The box has no width and its label holds a link. The click must still reach the box, whose
    // state goes from false to true.
    expect(page.aim('☐ I accept the terms and conditions', 'click')()).toMatchObject({
      readback: { checked: true },
    })
  })

  it('names no field by the text of another one', async () => {
    const page = await openPage(`<div>€4 <input> Given name<br><input> Family name</div>
      <h2>Contact us</h2><form><input><input></form>
      <div>Milk <input type="checkbox"><br>Bread <input type="checkbox"></div>
      <div><input type="checkbox"></div><p>One</p><div><input type="checkbox"></div>
      <div><input type="checkbox"><br>Cat</div>`)
    // An empty label is right where a text could belong to either neighbour: "Given name" stands
    // after one input and before the next. Milk, Bread and Cat each share a line or a block with a
    // single box, so they do name it.
    expect(page.digest().controls.map(({ label }) => label)).toEqual([
      '',
      '',
      '',
      '',
      'Milk',
      'Bread',
      '',
      '',
      'Cat',
    ])
  })

  it('keeps the controls of a page that gives a hand cursor to everything', async () => {
    const page = await openPage(`<style>html, i { cursor: pointer } main { cursor: auto }</style>
      <main>${'<i>x</i> '.repeat(400)}<i><svg width="9" height="9"></svg></i><button>Buy</button></main>`)
    const labels = page.digest().controls.map(({ label }) => label)
    // The digest asks for 300 controls, and 400 letters with a hand cursor stand before the
    // button. A plain cut after 300 would lose Buy, so the limit has to fall on the letters. The
    // snapshot below must do the same with 9 nodes.
    expect([labels.length, labels[0], labels.at(-1)]).toEqual([300, 'x', 'Buy'])
    const { nodes }: FrameSnapshot = page.run(buildFrameSnapshotJs('f', 9, 99))
    expect([nodes.length, nodes.at(-1)?.label]).toEqual([9, 'Buy'])
  })

  it('keeps the nonce and the ids between reads, and reports changes and frames', async () => {
    const page = await openPage(`<button>A</button><button id="b">B</button>
      <iframe srcdoc="own"></iframe><iframe sandbox src="https://" srcdoc="other"></iframe><iframe width="1" height="1"></iframe>`)
    const first = page.digest()
    page.evaluate('b.textContent = "C"')
    // Mutation observers run in a microtask.
    await Promise.resolve()
    expect(page.digest().revision.changedAt).toBeGreaterThan(0)
    const second = page.digest('second-nonce')
    expect(second.nonce).toBe('first-nonce')
    // A keeps its id, but the other button gets a new one although it is the same element, because
    // its text went from B to C. An id stands for an element together with what was read of it.
    expect(second.controls.map(({ id }, at) => id === first.controls[at]!.id)).toEqual([true, false])
    // Three frames are counted but two are reported as missing: the one of 1 by 1 pixel is left
    // out.
    expect(second.frames).toMatchObject({
      total: 3,
      missing: [{ reason: 'same-origin' }, { reason: 'cross-origin' }],
    })
  })
})

it.each([
  'type="password"',
  'autocomplete="username current-password"',
  'autocomplete="ONE-TIME-CODE"',
  'role="securetextfield"',
])('never reads or fills a field with %s', async (attributes) => {
  const page = await openPage(`<label>Your PIN <input id="field" value="hunter2" ${attributes}></label>`)
  expect(page.digest().controls).toMatchObject([{ label: 'Your PIN', secure: true }])
  const replies = [
    page.digest(),
    page.run(buildFrameSnapshotJs('f', 9, 9)),
    page.run(buildProbeNodeJs('', 'input')),
  ]
  // Searching the whole JSON finds the value under whatever property it might appear.
  expect(JSON.stringify(replies)).not.toContain('hunter2')
  expect(page.aim('Your PIN', 'fill', 'x')()).toMatchObject({ error: 'secure-field' })
  // The id f:n1 comes from the snapshot above, so that snapshot has to run before this fill.
  expect(page.run(buildFillNodeJs('f:n1', '', 'x'))).toEqual({ ok: false, error: 'password_field_refused' })
  expect(page.evaluate('field.value')).toBe('hunter2')
})

describe('a page action', () => {
  const BUTTON = `<button id="b" onpointerdown="log.push('down')" onclick="log.push('click')">Add</button>`

  it.each(['', 'document.title = "[2] Inbox"', 'b.style.marginTop = "90px"'])(
    'clicks once after: %s',
    async (change) => {
      const page = await openPage(BUTTON)
      const click = page.aim('Add', 'click')
      page.evaluate(change)
      // The reply says moved: false even after the shift of 90 pixels, so this property does not
      // compare the place with the earlier read.
      expect(click()).toMatchObject({ ok: true, readback: { moved: false } })
      expect(page.log()).toEqual(['down', 'click'])
    },
  )

  // Each row gives a change, the error and its reason. The first three change the tab itself, the
  // others the button or what lies over it. The title "Checkout" is refused, while "[2] Inbox"
  // passes above because it only puts a count before the old title. The clone looks the same but
  // is another element, so it counts as gone.
  it.each([
    ['delete window[Symbol.for("jarn.tab.nonce")]', 'tab-changed', 'nonce'],
    ['history.pushState(null, "", "about:srcdoc#next")', 'tab-changed', 'url'],
    ['document.title = "Checkout"', 'tab-changed', 'title'],
    ['b.replaceWith(b.cloneNode(true))', 'stale-target', 'gone'],
    ['b.textContent = "Pay"', 'stale-target', 'label'],
    ['b.ariaDisabled = "true"', 'stale-target', 'disabled'],
    ['document.body.appendChild(document.createElement("dialog")).showModal()', 'stale-target', 'covered'],
  ])('presses nothing after %s', async (change, error, why) => {
    const page = await openPage(BUTTON)
    const click = page.aim('Add', 'click')
    page.evaluate(change)
    expect(click()).toEqual({ ok: false, error, why })
    // An empty log shows that not even the pointerdown was sent before the refusal.
    expect(page.log()).toEqual([])
  })

  it('leaves a picker to the pointer, unless it has moved', async () => {
    const page = await openPage('<input id="file" type="file" aria-label="Photo">')
    const click = page.aim('Photo', 'click')
    expect(click()).toMatchObject({ error: 'needs-pointer' })
    page.evaluate('file.style.marginTop = "50px"')
    // The same action is sent again after a shift of 50 pixels. A plain button may move and still
    // be pressed, but a pointer needs the place that was read, so here the move is an error.
    expect(click()).toMatchObject({ error: 'stale-target', why: 'moved' })
  })

  it('fills any text past a setter of the page, and reports a text that the page did not keep', async () => {
    // The property defined on the note hides the setter of the prototype. A plain assignment to
    // value would end in the page's setter, which logs and stores nothing, so the log below must
    // hold the input event alone.
    const page = await openPage(`<input id="note" aria-label="Note" oninput="log.push('input')">
      <input aria-label="Digits" oninput="this.value = ''"><input aria-label="Fixed" readonly>
      <script>Object.defineProperty(note, 'value', {
        get: Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').get,
        set: () => log.push('own setter') })</script>`)
    // The text holds a quote, a backslash, a line separator and a closing script tag, which would
    // end a string or a script if they were put into the source as they are. Then the log would
    // hold "injected" or the script would not parse.
    const text = `"}); log.push('injected'); // é 😀 \u2028 \\ </script>`
    expect(page.aim('Note', 'fill', text)()).toEqual({ ok: true, readback: { value: text } })
    expect(page.log()).toEqual(['input'])
    // This field empties itself on input, so the text read back is not the text sent.
    expect(page.aim('Digits', 'fill', 'x')()).toMatchObject({ error: 'fill-not-verified' })
    expect(page.aim('Fixed', 'fill', 'x')()).toMatchObject({ error: 'not-editable' })
  })

  it('accepts a text that the page writes in its own form, and keeps a date when the new one does not parse', async () => {
    const page =
      await openPage(`<input aria-label="Phone" oninput="this.value = this.value.replace(/(...)/g, '$1 ')">
      <input aria-label="Arrival" type="date" value="2026-01-05">`)
    // The handler adds a space after each three characters: 0664-1234 becomes "066 4-1 234 ",
    // which still counts as the same text.
    expect(page.aim('Phone', 'fill', '0664-1234')()).toMatchObject({ ok: true })
    // A date input turns a value that it cannot parse into an empty one. The digest below shows
    // that the old date was not lost that way.
    expect(page.aim('Arrival', 'fill', '3 Feb 2026')()).toMatchObject({ error: 'not-editable' })
    expect(page.digest().controls).toMatchObject([{ label: 'Phone' }, { value: '2026-01-05' }])
  })
})

it.each([
  ['1250.50', '€1,250.50', true],
  ['12.50', '1250', false],
  ['100', '1.00', false],
  ['-5', '5', false],
  ['0427', '04 / 27', true],
  ['5551234567', '(555) 123-4567', true],
  ['12/27', '12 / 27', true],
  ['ABC-1234', 'ABC1234', true],
  ['Flat  5 – left', 'Flat 5 - left', true],
  ['ada lovelace', 'ADA LOVELACE', true],
  ['ada+shop@example.com', 'adashop@example.com', false],
])('compares the text %s with what the page made of it: %s', async (text, shown, isKept) => {
  // The shown text goes into a quoted string inside an attribute, so a row must not contain a
  // single or a double quote.
  const page = await openPage(`<input aria-label="Field" oninput="this.value = '${shown}'">`)
  expect(page.aim('Field', 'fill', text)().ok).toBe(isKept)
})

it('recognises a text whose marks an editor turned into a list', async () => {
  const page = await openPage(`<div id="note" contenteditable aria-label="Note" role="textbox"
    oninput="this.innerHTML = '<ul><li>Milk</li><li>Eggs</li></ul>'"></div>`)
  // The list items hold Milk and Eggs without the dashes, so a comparison of the exact characters
  // would fail here.
  expect(page.aim('Note', 'fill', '- Milk\n- Eggs')()).toMatchObject({ ok: true })
})

it('keeps the lines of a text in an editor', async () => {
  const page = await openPage(
    '<div id="mail" contenteditable role="textbox" aria-label="Message"><p>Hi</p><p>there</p></div>',
  )
  expect(page.digest().controls).toMatchObject([{ value: expect.stringMatching(/^Hi\s+there$/) }])
  const text = 'Hi Mara,\n\nSee you'
  expect(page.aim('Message', 'fill', text)()).toEqual({ ok: true, readback: { value: text } })
  // The old paragraphs are gone, and each of the two line breaks became one br, so the empty line
  // survives.
  expect(page.evaluate('mail.innerHTML')).toBe('Hi Mara,<br><br>See you')
})

it('leaves a list unchanged when it has no such choice', async () => {
  const page = await openPage(
    '<select id="size" aria-label="Size"><option value="s">Small<option value="l">Large<option disabled>Huge</select>',
  )
  // The choice is found by its text without regard to capitals, and the reply gives that text,
  // Large, and not the value l.
  expect(page.aim('Size', 'select', 'large')()).toEqual({ ok: true, readback: { value: 'Large' } })
  expect(page.aim('Size', 'select', 'Huge')()).toMatchObject({ error: 'no-option' })
  expect(page.run(buildFillNodeJs('', 'select', 'xl'))).toEqual({ ok: false, error: 'no_option' })
  // The value l is left from the first choice, so neither the disabled Huge nor the unknown xl
  // changed the list.
  expect(page.evaluate('size.value')).toBe('l')
  expect(page.run(buildFillNodeJs('', 'select', 's'))).toEqual({ ok: true, readback: { value: 's' } })
})

it('reads links, text and readiness', async () => {
  const page = await openPage(`<nav><a href="https://example.com/sale">Sale</a></nav>
    <div hidden><a href="https://example.com/mobile">Mobile menu</a></div><a href="https://example.com/a">Two\n words</a><a href="https://example.com/b">x</a>
    <a href="mailto:a@example.com">Mail</a><a href="https://example.com/c" aria-label="Icon"></a>
    <a href="#note-1">[1]</a><a href="https://example.com/d"><img alt="Blue lamp"></a>`)
  // Sale comes first in the page but last here, because it is in the navigation. The hidden link,
  // the one named by a single letter, the mail address and the footnote are left out, and the line
  // break in "Two words" becomes one space.
  expect(page.run(PAGE_LINKS_JS).map(({ label }: { label: string }) => label)).toEqual([
    'Two words',
    'Icon',
    'Blue lamp',
    'Sale',
  ])
  expect(page.run(PAGE_TEXT_JS).text).toMatch(/^Sale\s+Two words/)
  const before = page.run(PAGE_READY_JS)
  expect(before.ready).toBe(true)
  page.evaluate('document.body.append("more")')
  // The appended text adds no element, but it makes the text four characters longer, which is
  // enough for another signature.
  expect(page.run(PAGE_READY_JS).signature).not.toBe(before.signature)
})

describe('the scripts of the bridge', () => {
  const FORM = `<h1>Order</h1><form onsubmit="return false"><input type="hidden" value="token">
    <label><input type="checkbox"> Gift</label><button>Send</button></form><p>Text</p>
    <div role="button" aria-disabled="true" onclick="log.push('click')">Off</div>`

  it('acts on the nodes of a snapshot by their ids', async () => {
    const page = await openPage(FORM)
    // No snapshot has run yet, so the id is unknown. After the snapshot below, the same id stands
    // for the checkbox.
    expect(page.run(buildClickNodeJs('f:n2'))).toEqual({ ok: false, error: 'node_not_found' })
    const { nodes }: FrameSnapshot = page.run(buildFrameSnapshotJs('f', 99, 99))
    expect(nodes).toMatchObject([
      { nodeId: 'f:n1', role: 'heading', label: 'Order' },
      { nodeId: 'f:n2', role: 'checkbox', checked: false, inForm: true },
      { nodeId: 'f:n3', label: 'Send', isDefaultButton: true },
      { nodeId: 'f:n4', disabled: true },
    ])
    expect(page.run(buildClickNodeJs('f:n2')).readback).toMatchObject({ checked: true, moved: false })
    expect(page.run(buildClickNodeJs('f:n4')).error).toBe('node_disabled')
    expect(page.run(buildFillNodeJs('f:n2', '', 'x')).error).toBe('not_editable')
    // A div with aria-disabled would still run its click handler, so the empty log shows that the
    // script itself held the click back.
    expect(page.log()).toEqual([])
    expect(page.run(buildFrameSnapshotJs('f', 2, 99)).nodes).toHaveLength(2)
  })

  it('binds a stale id to the element that a selector finds', async () => {
    const page = await openPage(FORM)
    // No snapshot gave out f:n7, so the selector finds the button and the button takes that id.
    expect(page.run(buildProbeNodeJs('f:n7', 'button', 'f')).node).toMatchObject({
      nodeId: 'f:n7',
      label: 'Send',
    })
    // The button already has an id from the probe before, so it keeps f:n7 and does not take f:n8.
    expect(page.run(buildProbeNodeJs('f:n8', 'button', 'f')).node.nodeId).toBe('f:n7')
    expect(page.run(buildProbeNodeJs('', 'a[')).error).toBe('bad_selector')
  })
})
