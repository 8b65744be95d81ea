/*
 * Runs `pageDangerOf` against a real page in a launched browser. One fixture holds buttons, links,
 * forms, a dialog, a frame and a shadow root, and the single test goes through them by element,
 * point, focus and dialog text. The steps share that page, so focus set in one step carries over
 * to the next.
 */
import { expect, it, onTestFinished } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { launchForTests } from '../../browsers/own-browser/own-browser.testing.ts'
import { type PageAct, pageDangerOf } from './page-danger.ts'

/**
 * The positioned elements give the point checks fixed coordinates. The dialog has over 1,600
 * characters between its first word and the total, so the amount must be found far from the start.
 */
const PAGE = `<style>body { margin: 0 } #pay { position: absolute; left: 0; top: 0 }</style>
  <button id="pay"><b>Place order</b></button><button id="add">Add to basket</button>
  <form><input id="card" autocomplete="cc-number"><button>Continue</button></form>
  <input id="secret" type="password">
  <a href="https://a.test/tea">Tea <button id="buy">Buy now</button><i id="tea">tea</i></a>
  <a id="destroy" href="https://a.test/post/1" data-method="delete">Delete post</a>
  <form><input type="search"><input type="checkbox" aria-label="Ada"><button id="share">Send</button></form>
  <form><input name="q"><button id="find"><svg class="submit"></svg></button></form>
  <div role="dialog"><p>Order ${'with many words '.repeat(100)}</p><p>Total €57</p><button id="ok">Confirm</button></div>
  <iframe style="position: absolute; left: 300px; top: 200px"
    srcdoc="<body style='margin: 0'><button id=inner>Delete account</button><input id=pin type=password>"></iframe>
  <shop-pay style="position: absolute; left: 0; top: 400px"></shop-pay>
  <script>document.querySelector('shop-pay').attachShadow({ mode: 'open' }).innerHTML = '<button>Pay now</button>'</script>`

it('knows what an act would pay, send or delete, by a reference, a point or the focus, also in a frame', async () => {
  const context = await launchForTests({ profileFolder: tempFolder() })
  // Registered at once, so the browser closes even when an expectation fails.
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await page.setContent(PAGE)
  await page.ariaSnapshot({ mode: 'ai' })
  const controlOf = async (act: PageAct) => (await pageDangerOf(page, act)).control
  const click = (selector: string) => controlOf({ action: 'click', element: page.locator(selector) })

  expect(await click('#pay')).toBe('Place order')
  // A hit on the bold text inside the button must give the button's own label.
  expect(await click('#pay b')).toBe('Place order')
  expect(await click('#buy')).toBe('Buy now')
  expect(await click('#destroy')).toBe('Delete post')
  expect(await click('#share')).toBe('Send')
  const confirming = await pageDangerOf(page, { action: 'click', element: page.locator('#ok') })
  expect(confirming).toEqual({ control: 'Confirm', amount: '€57', isPassword: false })
  // `#tea` lies in the same link as "Buy now", and the icon in `#find` has the class "submit";
  // neither may raise a question.
  for (const harmless of ['#add', '#tea', '#find']) expect(await click(harmless)).toBeUndefined()
  expect(await controlOf({ action: 'click', point: { x: 10, y: 8 } })).toBe('Place order')
  const frame = page.frameLocator('iframe')
  expect(await controlOf({ action: 'click', element: frame.locator('#inner') })).toBe('Delete account')
  // The frame starts at 300, 200, so the point becomes 10, 10 inside it and meets the button in
  // its corner.
  expect(await controlOf({ action: 'click', point: { x: 310, y: 210 } })).toBe('Delete account')
  // The button is in a shadow root, which the search has to enter from `shop-pay`.
  expect(await controlOf({ action: 'click', point: { x: 10, y: 410 } })).toBe('Pay now')
  await frame.locator('#pin').focus()
  // With no element or point the focused one counts, followed from the main page into the frame.
  expect(await pageDangerOf(page, { action: 'fill' })).toEqual({ isPassword: true })
  const confirm = (dialog: string) => controlOf({ action: 'click', dialog })
  expect(await confirm('Delete all your photos?')).toBe('OK: Delete all your photos?')
  expect(await confirm('Show 20 more results?')).toBeUndefined()
  await page.focus('#card')
  // Enter in a field acts on its form, so the answer names the form's button and not the field.
  expect(await controlOf({ action: 'press', key: 'Enter' })).toBe('Continue')
  expect(await pageDangerOf(page, { action: 'fill', element: page.locator('#secret') })).toEqual({
    isPassword: true,
  })
  // Each probe marks its element with an attribute for a moment; none may stay behind.
  expect(await page.content()).not.toContain('data-jarn')
})
