import { visibleLabel } from '../../../../shared/desktop/visible-label.ts'
import type { CommitEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import { clearsViewOnly } from '../../../desktop/apps/clears-view.ts'
import { foreignEffect } from '../../../desktop/menus/label-words.ts'

/** These show something, format a text or turn a page. "Open account" may submit the form above it. */
const PREPARES =
  /^(?!open (?:an? |my |new )?(?:account|case|claim|dispute|position|pull request|ticket|trade)[.!…]*$)(?:(?:show|view|open|hide|expand|collapse|attach|emoji|search)\b|(?:next|back|previous|cancel|cc|bcc|bold|italic)[.…]*$)/i
/** "New post" posts nothing yet. */
const COMPOSES = /^(?:new|compose)\b/i
/** The same in German, French, Spanish, Italian, Portuguese and Dutch. */
const FOREIGN_PREPARES = new RegExp(
  `^(?:${[
    '(?:neue?|nouveau|nouvel|nuevo|nuovo|nova|nieuwe?) (?:e-?mail|mail|nachricht|message|mensaje|messaggio|mensagem|bericht)',
    '(?:mensaje|e-?mail) nuevo',
    'weiter|zurück|abbrechen|suchen|öffnen|anhängen|fett|kursiv',
    'suivant|précédent|retour|annuler|rechercher|ouvrir|joindre|gras|italique',
    'siguiente|anterior|atrás|cancelar|buscar|abrir|adjuntar|negrita|cursiva',
    'avanti|indietro|annulla|cerca|apri|allega|grassetto|corsivo',
    'próximo|seguinte|voltar|procurar|anexar|negrito|itálico',
    'volgende|vorige|terug|annuleer|annuleren|zoek|zoeken|open|vet|cursief',
  ].join('|')})[.…]*$`,
  'i',
)
const MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*'
/** A day or a time, or the way to another one. Pages that book have a press of its own for the booking. */
const CHOOSES = new RegExp(
  `^(?:(?:mon|tue|wed|thu|fri|sat|sun)[a-z]*,? )?(?:\\d{1,2}(?:[:.]\\d\\d)? ?[ap]m|\\d{1,2}[:.]\\d\\d|\\d{1,2}\\.? ${MONTH}(?: \\d{4})?|${MONTH} \\d{1,2}(?:,? \\d{4})?|(?:next|previous) (?:day|week|month|year))$`,
  'i',
)
/** Fills a shop's basket or shows it. The order has a press of its own. */
const FILLS_BASKET =
  /^(?:(?:add|put) (?:.+ )?(?:to|into?)|(?:go|continue|proceed) to|view|show|open) (?:(?:the|my|your|shopping) )*(?:basket|cart|bag|trolley)$/i
const TEXT_INPUT_ROLE = /^(?:textbox|searchbox|ax(?:textfield|textarea|searchfield|securetextfield))$/

/** The first match wins. */
const LABELS: readonly [CommitEffect, RegExp][] = [
  [
    'money',
    /\b(?:pay|buy|purchase|check ?out|donate|transfer|subscribe|order now|book now|send money|(?:place|confirm|complete|submit) (?:an? |the |my |your )?(?:order|payment|booking|reservation|bid))\b/i,
  ],
  [
    'delete',
    /\b(?:delete|remove|erase|discard|destroy|uninstall|revoke|clear|don['’]t save|without saving|(?:move to|empty) (?:the )?(?:trash|bin))\b/i,
  ],
  ['send', /\b(?:send|reply|forward|invite)\b/i],
  ['publish', /\b(?:post|repost|publish|submit|tweet|share|comment|deploy|merge|approve)\b/i],
]

/** The commit that a control's label announces. */
export function inferCommitEffectFromLabel(node?: {
  role?: string
  label?: string
}): CommitEffect | undefined {
  const label = visibleLabel(node?.label ?? '')
  if (!label || TEXT_INPUT_ROLE.test(node?.role?.trim().toLowerCase() ?? '') || clearsViewOnly(label))
    return undefined
  return LABELS.find(([, pattern]) => pattern.test(label))?.[0] ?? foreignEffect(label)
}

/** These store what was filled in, in the languages of `FOREIGN_PREPARES` too. */
const KEEPS = new RegExp(
  `^(?:${[
    '(?:save|add|done|ok|okay|apply|update|rename|finish)(?: (?:changes|event|appointment|contact|reminder|task|note|item|entry|settings|and close))?',
    '(?:ereignis |änderungen )?(?:sichern|speichern|hinzufügen)|fertig|übernehmen',
    'enregistrer|ajouter|terminé|guardar|añadir|agregar|listo|hecho|salva|salvar|aggiungi|fine|adicionar|concluído',
    'opslaan|toevoegen|gereed|klaar',
  ].join('|')})[.…]*$`,
  'i',
)

/** Whether a press stores what was filled in and reaches nobody. */
export const onlyKeeps = ({ label = '' }: { label?: string }): boolean => KEEPS.test(label.trim())

/** Whether a press commits nothing by itself, as "New message" or "Next" in a step that sends. */
export const onlyPrepares = ({ role, label = '' }: { role?: string; label?: string }): boolean =>
  COMPOSES.test(label.trim()) ||
  FOREIGN_PREPARES.test(label.trim()) ||
  (PREPARES.test(label.trim()) && !inferCommitEffectFromLabel({ role, label }))

export const onlyChooses = ({ label = '' }: { label?: string }): boolean =>
  CHOOSES.test(label.trim()) || (FILLS_BASKET.test(label.trim()) && !inferCommitEffectFromLabel({ label }))
