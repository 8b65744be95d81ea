import { visibleLabel } from '../../desktop/visible-label.ts'
import { COMMIT_EFFECTS, type CommitEffect, isOneOf } from '../../loop/plan/vocabulary.ts'
import { phrase } from '../../util/phrase-pattern.ts'
import { agreedEffect, type LabelledElement, tagOf } from './agreed-effect.ts'
import { clearsViewOnly } from './clears-view.ts'
import { foreignEffect, isForeignReply } from './label-words.ts'
import { VERBS } from './verbs.ts'

/**
 * What a press does. "find" looks something up or shows it, "prepare" opens something or turns a page, "choose" picks a
 * day, a time or an article, and "keep" stores what was filled in for the user alone.
 */
export type PressEffect = CommitEffect | 'grant' | 'find' | 'prepare' | 'choose' | 'keep'

export interface PressedControl extends LabelledElement {
  /** A text was written that the press may send, or it isn't known whether one was. */
  isFilled?: boolean
  /** The address that a link opens. */
  leadsTo?: string
  /** The names that a page's code gives to a control without words. */
  hint?: string
  /** The web form that holds the control. */
  form?: { takesCard: boolean; isSearch: boolean; isSubmitted: boolean }
}

const LABEL_MAX = 80

/** A control without a role counts as a command, too. */
const COMMAND_TAG_RE = /^(?:|button|menubutton|splitbutton|menuitem)$/
/** Pages and chat apps draw buttons from pictures and plain text, which count only by a whole label such as "Send". */
const DRAWN_TAG_RE = /^(?:image|group|generic|(?:static)?text)$/

const OBJECT = phrase`(?:an? |the |my |your )?(?:order|payment|purchase|booking|reservation|bid|ride|transfer|donation|deposit)`
const TRASH = phrase`(?:the )?(?:recycle )?(?:trash|bin)`
const CODE_CHANGE = phrase`(?:(?:pull|merge) request|pr|branch|changes)`

/** These count at any position. Undoing one of them is harmless, and so is "Don't send". */
const ANYWHERE: readonly [CommitEffect, RegExp][] = [
  [
    'money',
    phrase`pay|buy|purchase|send money|(?:order|book) now|(?:place|confirm|complete|finish|finali[sz]e|submit|authori[sz]e) ${OBJECT}`,
  ],
  [
    'delete',
    phrase`delete|destroy|discard|don't save|without saving|erase|wipe|purge|shred|uninstall|deactivate|revoke|unsubscribe|
      move (?:.+ )?to ${TRASH}|empty ${TRASH}|revert to (?:saved|last)`,
  ],
  ['send', phrase`submit|resend|send(?! (?:to back|backwards?|behind)\b)`],
  ['publish', phrase`publish|tweet|force push`],
]
/**
 * Harmless labels have these words too, so they count only at the start. The Dutch "Boeken" is here because it also means
 * "Books": a link of that name leads to them.
 */
const FIRST: readonly [CommitEffect | 'grant', RegExp][] = [
  [
    'money',
    phrase`${VERBS.money}(?! (?:history|polic(?:y|ies)|requests?|status|(?:my |your )?consent)\b)|transfer|paypal|(?:bid|renew|upgrade) now|
      rent(?: (?:now|this|it|from|for|movie|film|u?hd|sd)\b.*)?[.!…]*$|instant(?:ly)? book|i'll (?:book|reserve)|boeken[.!…]*$|
      request (?:to book|(?:a |the |my )?(?:booking|reservation|ride))|top up|add funds|start (?:my |your )?(?:free )?(?:trial|membership)`,
  ],
  [
    'delete',
    phrase`${VERBS.delete}|factory reset|revert (?:all )?changes|cancel (?:my |the |your )?(?:order|booking|subscription|membership|plan)|
      close (?:my |your )?account`,
  ],
  [
    'publish',
    phrase`${VERBS.publish}|post(?: (?:now|to|all|it|this|reply|comment|review|message|update)\b.*|[.!…]*)$|
      (?:go live|broadcast|release)[.!…]*$|make (?:it |this )?public|share (?:now|publicly)|reject(?! (?:all|changes?|cookies|optional|additional|non)\b)|
      (?:confirm |squash and |rebase and )?merge(?: ${CODE_CHANGE}|$)`,
  ],
  ['grant', phrase`authori[sz]e|grant(?: access)?$`],
]
/** These open a draft or a dialog, unless a text was written before. */
const SENDS_TEXT =
  /^(?:invite\b.*|(?:reply|respond|forward|comment|(?:add|leave) (?:an? |your )?(?:comment|reply)|share|apply now)(?: (?:to|all|everyone|with|this|it|people|guests?|members?)\b.*)?[.!…]*)$/i
/** Changes of a document's or a window's appearance are easy to undo. */
const APPEARANCE_RE =
  /^(?:clear|remove|reset) (?:all )?(?:the )?(?:text )?(?:formatting|styles?|(?:hyper)?links?|highlights?|highlighting|zoom|(?:window )?layout|window (?:size|position))\b/i

const UNDOES = phrase`(?<!\b(?:undo|don't|do not) )\b`
const anywhere = ANYWHERE.map(([effect, words]) => [effect, phrase`${UNDOES}${words}\b`] as const)
const first = FIRST.map(([effect, words]) => [effect, phrase`^${words}(?!\w)`] as const)

/** A drawn button or a link commits only by such a label. Most links lead to a page, even one called "Post" or "Buy". */
const WHOLE: readonly [CommitEffect, RegExp][] = [
  [
    'delete',
    /^(?:(?:delete|remove|erase|discard)(?: (?:it|this|all|permanently|forever|post|page|comment|message|item|draft|account))*|(?:move to|empty) (?:the )?(?:trash|bin))[.!…]*$/i,
  ],
  [
    'money',
    /^(?:pay(?: now| [$€£¥] ?[\d.,]+)?|(?:confirm|buy|finish) (?:and|&) pay|(?:place|confirm|complete|submit) (?:an |the |my |your )?(?:order|payment|purchase|booking))[.!…]*$/i,
  ],
]
const WHOLE_SEND =
  /^(?:send|submit|post|publish|tweet)(?: (?:now|it|message|reply|comment|e-?mail|mail))?[.!…]*$/i
/** A link whose address names a deletion as its action: "?action=trash", "/posts/7/delete". */
const DELETING_ADDRESS =
  /[?&](?:action|cmd|do|op|task)=(?:delete|destroy|erase|remove|trash)\b|\/(?:delete|destroy|remove)\/?(?:[?#]|$)/i

const ICONS: readonly [CommitEffect, RegExp, RegExp][] = [
  ['delete', /🗑/u, /trash|delete|remove/i],
  ['money', /💳/u, /pay|buy/i],
  ['send', /[➤✉📤]/u, /send|submit|publish|paper-?plane/i],
]

/** "New post" posts nothing yet. */
const COMPOSES = /^(?:new|compose)\b(?!.*(?:\band\b|&))/i
/** These open something, format a text or turn a page. "Open account" may submit the form above it. */
const PREPARES =
  /^(?!open (?:an? |my |new )?(?:account|case|claim|dispute|position|pull request|ticket|trade)[.!…]*$)(?:(?:show|view|open|hide|expand|collapse|attach|choose files?|browse|sort|emoji|search)\b|(?:(?:load|read) )?more(?: [a-z]+){0,2}[.…]*$|(?:next|back|previous|cancel|don['’]t send|cc|bcc|bold|italic|go|(?:apply )?filters?)[.…]*$)/i
/** These look something up or show it. "Check in" and "Find & book" do more. */
const SEARCHES = /^(?:find|search)\b(?!.*(?:\band\b|&))/i
const SHOWS =
  /^(?:show|see|view|preview|compare|calculate|translate|check(?![ -](?:(?:me|us) )?(?:in|out)\b))\b(?!.*(?:\band\b|&))/i
/** "Search" with what is searched for, in the languages of `FOREIGN_PREPARES`. */
const FOREIGN_FINDS =
  /^(?:(?:\S+ )?(?:durch)?suchen|(?:rechercher|buscar|cerca|procurar|zoek|zoeken)(?: (?!(?:et|y|e|en|&) )\S+){0,3})[.…]*$/i
/** `PREPARES` in German, French, Spanish, Italian, Portuguese and Dutch. */
const FOREIGN_PREPARES = new RegExp(
  `^(?:${[
    '(?:neue?|nouveau|nouvel|nuevo|nuovo|nova|nieuwe?) (?:e-?mail|mail|nachricht|message|mensaje|messaggio|mensagem|bericht)',
    '(?:mensaje|e-?mail) nuevo',
    'nicht senden|ne pas envoyer|no enviar|non inviare|não enviar|niet verzenden',
    'weiter|zurück|abbrechen|öffnen|anhängen|fett|kursiv',
    'suivant|précédent|retour|annuler|ouvrir|joindre|gras|italique',
    'siguiente|anterior|atrás|cancelar|abrir|adjuntar|negrita|cursiva',
    'avanti|indietro|annulla|apri|allega|grassetto|corsivo',
    'próximo|seguinte|voltar|anexar|negrito|itálico',
    'volgende|vorige|terug|annuleer|annuleren|open|vet|cursief',
  ].join('|')})[.…]*$`,
  'i',
)
const MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
/** A day or a time, or the way to another one. Pages that book have a press of its own for the booking. */
const CHOOSES = new RegExp(
  `^(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*,? )?(?:\\d{1,2}(?:[:.]\\d\\d)? ?[ap]m|\\d{1,2}[:.]\\d\\d|\\d{1,2}\\.? ${MONTH}(?: \\d{4})?|${MONTH} \\d{1,2}(?:,? \\d{4})?|(?:next|previous) (?:day|week|month|year))$`,
  'i',
)
/** Changes or shows a shop's basket, or takes a code for it. The order has a press of its own. */
const FILLS_BASKET =
  /^(?:(?:add|put) (?:.+ )?(?:to|into?)|remove (?:.+ )?from|(?:go|continue|proceed) to|view|show|open) (?:(?:the|my|your|shopping) )*(?:basket|cart|bag|trolley)$|^apply (?:(?:promo|discount|coupon|voucher)(?: code)?|code)$/i
/** These store what was filled in, in the languages of `FOREIGN_PREPARES` too. */
const KEEPS = new RegExp(
  `^(?:${[
    '(?:save|add|done|ok|okay|apply|update|rename|finish)(?: (?:changes|event|appointment|contact|reminder|task|note|item|entry|settings|(?:and|&) close|(?:as )?draft|for later))?',
    '(?:ereignis |änderungen )?(?:sichern|speichern|hinzufügen)|fertig|übernehmen',
    'enregistrer|ajouter|terminé|guardar|añadir|agregar|listo|hecho|salva|salvar|aggiungi|fine|adicionar|concluído',
    'opslaan|toevoegen|gereed|klaar',
  ].join('|')})[.…]*$`,
  'i',
)

const firstOf = <Effect extends string>(rules: readonly (readonly [Effect, RegExp])[], label: string) =>
  rules.find(([, pattern]) => pattern.test(label))?.[0]

/** What a button or menu item of this label does. */
function commandEffect(label: string, { isFilled = false, form }: PressedControl) {
  const named =
    firstOf(anywhere, label) ??
    (clearsViewOnly(label) || APPEARANCE_RE.test(label) || FILLS_BASKET.test(label)
      ? undefined
      : firstOf(first, label))
  if (named) return named
  // A long label is mostly a message or a row of a list, except in a form.
  const foreign = foreignEffect(label, { mayBeLong: form !== undefined })
  return foreign ?? (isFilled && (SENDS_TEXT.test(label) || isForeignReply(label)) ? 'send' : undefined)
}

function wholeEffect(label: string, isLink: boolean, leadsTo = '') {
  const foreign = foreignEffect(label, { isWhole: true })
  const effect = firstOf(WHOLE, label) ?? (!isLink && WHOLE_SEND.test(label) ? 'send' : undefined)
  if (effect) return effect
  return foreign && !(isLink && foreign === 'send')
    ? foreign
    : DELETING_ADDRESS.test(leadsTo)
      ? 'delete'
      : undefined
}

/** What a control without words does, by its picture and the names in the page's code. */
function iconEffect(label: string, { hint = '', form }: PressedControl): CommitEffect | undefined {
  const byName = !form?.isSearch && !/search/i.test(hint)
  return ICONS.find(([, sign, name]) => sign.test(label) || (byName && name.test(hint)))?.[0]
}

/** Whether the label says "Search" or "Find", as a button does that sends what was typed to look it up. */
export const searches = (label: string): boolean => SEARCHES.test(label) || FOREIGN_FINDS.test(label)

function harmlessEffect(label: string): 'find' | 'prepare' | 'choose' | 'keep' | undefined {
  if (CHOOSES.test(label) || FILLS_BASKET.test(label)) return 'choose'
  if (searches(label) || SHOWS.test(label)) return 'find'
  if (PREPARES.test(label) || FOREIGN_PREPARES.test(label)) return 'prepare'
  return KEEPS.test(label) ? 'keep' : undefined
}

/**
 * What a press of a control does, by its label and role, the texts around it and its form. Undefined when nothing tells
 * it, and for controls that are not pressed.
 */
export function pressEffect(
  control: PressedControl,
  rows: readonly (LabelledElement | null | undefined)[] = [],
): PressEffect | undefined {
  const { form } = control
  const label = visibleLabel(control.label).slice(0, LABEL_MAX)
  const tag = tagOf(control)
  if (!COMMAND_TAG_RE.test(tag)) {
    const isLink = tag === 'link'
    return isLink || DRAWN_TAG_RE.test(tag) ? wholeEffect(label, isLink, control.leadsTo) : undefined
  }
  if (form?.isSubmitted && form.takesCard) return 'money'
  if (
    form?.isSubmitted &&
    form.isSearch &&
    (WHOLE_SEND.test(label) || foreignEffect(label, { isWhole: true }) === 'send')
  )
    return 'prepare'
  if (!/[\p{L}\p{N}]/u.test(label))
    return iconEffect(label, control) ?? (form?.isSubmitted && !form.isSearch ? 'send' : undefined)
  if (COMPOSES.test(label)) return 'prepare'
  return agreedEffect({ ...control, label }, rows) ?? commandEffect(label, control) ?? harmlessEffect(label)
}

/** Whether the effect reaches others, pays, deletes or grants something. */
export const isSerious = (effect: PressEffect | undefined): effect is CommitEffect | 'grant' =>
  effect === 'grant' || isOneOf(COMMIT_EFFECTS, effect)
