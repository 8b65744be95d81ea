/*
 * Renders visuals in a real browser, mostly through the whole island, and checks what reaches the
 * page, the clipboard and the bridge. showVisuals turns each visual into a section of its own.
 * Much of the drawing is asynchronous, so tests wait with `soon` or a retrying expectation before
 * they assert what must not be there. Spies and fake timers are undone after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { button, showIsland } from '../show-island.testing.tsx'
import { Boundary } from './boundary.tsx'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The visual is spread after the default title, so a test can set a title of its own.
 */
const showVisuals = (...visuals: { kind: string; [field: string]: unknown }[]) =>
  showIsland({
    answer: 'The lead.',
    answerSections: visuals.map((visual) => ({ text: '', visual: { title: '', ...visual } })),
  })

/**
 * Throws during rendering for broken JSON, which is the moment at which an error boundary can
 * catch it.
 */
const Parsed = ({ json }: { json: string }) => JSON.parse(json)

it('empties only a visual that throws, and draws its next input', async () => {
  // React logs errors that a boundary catches, which would clutter the output of a passing test.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const view = (json: string) => (
    <p>
      Lead
      <Boundary name="test" input={json}>
        <Parsed json={json} />
      </Boundary>
    </p>
  )
  const { container, rerender } = await render(view('{'))
  expect(container.textContent).toBe('Lead')
  // The same tree gets a new input, so this shows that the boundary recovers without being mounted
  // again.
  await rerender(view('7'))
  expect(container.textContent).toBe('Lead7')
})

it('makes no link, image or element of what a hostile model wrote', async () => {
  const markup = '<img src="x" onload="alert(1)">'
  await showVisuals(
    { kind: 'records', items: [{ title: markup, url: 'javascript:alert(1)', at: 1e20 }] },
    { kind: 'show', ui: `root = Stack(['${markup}', Scene([Obj('user', '${markup}', 0, 0)])])` },
    {
      kind: 'math',
      expr: 'x',
      latex: String.raw`\href{javascript:alert(1)}{x} \includegraphics{https://evil.test/x}`,
    },
  )
  // All three visuals must be on the page first. Otherwise the check for null below would also
  // pass on an empty answer.
  await soon(
    () => document.querySelectorAll('[data-slot=record-list], [data-slot=scene], .katex').length,
  ).toBe(3)
  expect(document.querySelector('[data-answer] :is(a, img)')).toBeNull()
})

it('shows the plain form of a formula whose typesetting has no bound', async () => {
  // The first four define macros, use an environment with a column count, or assemble such a name
  // from a macro. The last nests a matrix in brackets and must still be typeset, so refusing every
  // formula would fail the test.
  const sources = [
    String.raw`\def\a#1{#1#1}\a{x}`,
    String.raw`\newcommand{\a}{x}\a`,
    String.raw`\begin{alignedat}{9}a&b\end{alignedat}`,
    String.raw`\begin{aligned\TextOrMath{a}{a}t}{9}a&b\end{alignedat}`,
    String.raw`\left(\begin{pmatrix}a&b\end{pmatrix}\right)`,
  ]
  await showVisuals(...sources.map((latex) => ({ kind: 'math', expr: 'plain', latex })))
  const forms = () =>
    [...document.querySelectorAll('[data-slot=math-block]')].map((block) =>
      block.querySelector('.katex') ? 'typeset' : block.textContent,
    )
  await soon(forms).toEqual(['plain', 'plain', 'plain', 'plain', 'typeset'])
})

it('keeps the header of a long table in view, and shows its last row within a second', async () => {
  const rows = Array.from({ length: 100 }, (_, index) => [`Ada ${index}`, 'Oslo', 'Team'])
  await showVisuals({ kind: 'table', columns: ['Name', 'City', 'Plan'], rows })
  const scroller = document.querySelector('[data-slot=data-table]')!
  scroller.scrollTo(0, scroller.scrollHeight)
  // Proves that the table did scroll. In a table that fits, the header would be in view without
  // being sticky.
  expect(scroller.scrollTop).toBeGreaterThan(0)
  const header = document.querySelector('thead')!
  expect(header.getBoundingClientRect().top).toBeCloseTo(scroller.getBoundingClientRect().top, 0)
  const last = document.querySelector('tbody tr:last-child')!
  // The computed delay is in seconds. Row 99 is capped at 12 steps of 80 ms, which gives 0.96.
  expect(Number.parseFloat(getComputedStyle(last).animationDelay)).toBeLessThanOrEqual(1)
})

it("opens a record's link through the bridge, and says when that failed", async () => {
  await showVisuals({ kind: 'records', items: [{ title: 'Issue', url: 'https://tracker.test/1' }] })
  // The spy must be in place before the click. It reports a failure, which has to lead to the
  // message below.
  const openUrl = vi.spyOn(window.jarn, 'openUrl').mockResolvedValue({ ok: false })
  await page.getByRole('link', { name: 'Issue' }).click()
  await expect.element(page.getByText('Could not open this source.')).toBeVisible()
  expect(openUrl.mock.calls).toEqual([['https://tracker.test/1']])
})

// The sample mixes leading spaces, a prompt of its own, Windows line ends and a language name with
// a trailing space. The page shows plain line feeds and one prompt hidden from screen readers; the
// clipboard keeps the original line ends and gets no prompt.
it('shows one prompt for a command that brings its own, none for a comment, and copies none', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const code = '  $ ls -la\r\n\r\n# all files'
  await showVisuals({ kind: 'code', language: 'PowerShell ', code })
  const body = document.querySelector('[data-slot=terminal-block] pre')!
  expect([body.textContent, body.querySelectorAll('[aria-hidden]').length]).toEqual([
    'ls -la\n\n# all files',
    1,
  ])
  await button('Copy').click()
  expect(write.mock.calls).toEqual([['ls -la\r\n\r\n# all files']])
})

it('plays a stepper to its end by itself, and stays where the user then goes', async () => {
  // Only the timeouts are faked. Animation frames stay real, and the wait for one near the end
  // depends on that.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await showVisuals({ kind: 'show', ui: 'root = Stepper([Frame("First"), "no frame", Frame("Second")])' })
  // Finds the first paragraph outside an inert part, which is the frame that the user can reach.
  const shown = () => document.querySelector('[data-slot=show-ui] p:not([inert] *)')?.textContent
  await soon(shown).toBe('Second')
  await button('Back').click()
  // Leaves ample time for a further automatic step; the frame after it lets a pending render reach
  // the page before the check.
  await vi.advanceTimersByTimeAsync(10_000)
  await new Promise(requestAnimationFrame)
  expect(shown()).toBe('First')
})
