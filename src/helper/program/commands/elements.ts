/*
 * Describes elements on the screen and acts on them at a point. Each command reads its point,
 * words and options from the arguments, lets the given element functions do the work, and cuts
 * their finding down to the fields of the reply. Facts that an element lacks are mostly left out
 * of the reply instead of being sent empty.
 */
import type { ElementActions, Elements, FoundElement } from '../back.ts'
import { meantFor } from '../meant-element.ts'
import { type Commands, pointOf, Refusal, readOptions } from './command.ts'

/** What an element is, for the receipt of a press. */
export const hitOf = ({ role, label }: FoundElement) => ({ role, label })

/** The element that the caller names, by its options. */
export const namedBy = ({ 'row-tag': tag, 'row-label': label }: Record<string, string>) => ({
  ...(tag ? { tag } : {}),
  ...(label ? { label } : {}),
})

/**
 * A missing, empty or non-numeric text gives undefined, so a bad option counts as absent and isn't
 * refused as by `numbersOf`. The text "0" still gives 0.
 */
const numberOf = (text: string | undefined) =>
  text && Number.isFinite(Number(text)) ? Number(text) : undefined

export const createElementCommands = (elements: Elements): Commands => ({
  // `focused-window` and `scrolled` count by their presence, so even `--scrolled=false` turns that
  // on. `total-ms` wins over `budget-ms`, also when it isn't a number.
  async dump({ args, signal }) {
    const { options } = readOptions(args)
    const asked = {
      pid: numberOf(options.pid),
      window: numberOf(options.hwnd),
      focusedWindow: options['focused-window'] !== undefined,
      budgetMs: numberOf(options['total-ms'] ?? options['budget-ms']),
      textMax: numberOf(options['text-max']),
      scrolled: options.scrolled !== undefined,
    }
    return { ok: true, ...(await elements.dump(asked, signal)) }
  },

  // Having no focused element is a regular answer, not a refusal. An empty value is still sent, as
  // only undefined leaves it out.
  async focused() {
    const found = await elements.focused()
    if (!found) return { ok: true, none: true }
    const { role, subrole, label, editable, inDialog, value, autocomplete } = found
    return {
      ok: true,
      role,
      ...(subrole ? { subrole } : {}),
      label,
      editable,
      in_dialog: inDialog === true,
      ...(value === undefined ? {} : { value }),
      ...(autocomplete ? { autocomplete } : {}),
    }
  },

  // The first element is the hit, and the others are listed after it. The frame's fields stand
  // directly in the reply, and a bare window gets no tag or title.
  async hittest({ args }) {
    const [found, ...around] = await elements.around(pointOf(args))
    if (!found) throw new Refusal('nothing-there')
    const { tag, label, value, frame, pid, window } = found
    return {
      ok: true,
      pid,
      ...(window === undefined ? {} : { window: { id: window, pid } }),
      ...hitOf(found),
      ...(tag === 'window' ? {} : { tag, title: label }),
      ...(value === undefined ? {} : { value }),
      ...frame,
      around: around.map(({ tag, label }) => ({ tag, label })),
    }
  },
})

const ACTIONS = ['press', 'focus', 'select', 'scroll-to-visible'] as const

/** The commands that act on elements without the user's pointer or keyboard. */
export const createElementActionCommands = (actions: ElementActions): Commands => ({
  // The options are taken out first, so they may stand before or after the point. A negative
  // coordinate such as -5 stays with the point, as options begin with two dashes.
  async pressat({ args }) {
    const { options, rest } = readOptions(args)
    const found = await actions.act(pointOf(rest), { kind: 'press' }, meantFor('press', namedBy(options)))
    return { ok: true, via: 'press', hit: hitOf(found) }
  },
  // Takes x, y, a word and a text. A missing text becomes an empty one, so `set-value` without it
  // isn't refused.
  async axsemantic({ args }) {
    const [word, text = ''] = args.slice(2)
    const kind = ACTIONS.find((each) => each === word)
    if (!kind && word !== 'set-value') throw new Refusal('usage')
    const found = await actions.act(pointOf(args), kind ? { kind } : { kind: 'set-value', text })
    return { ok: true, hit: hitOf(found) }
  },
})
