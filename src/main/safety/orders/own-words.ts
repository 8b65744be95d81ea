import { withoutQuoted } from './quoted.ts'
import { ordersSomething } from './verbs.ts'

/** "This mail" in the languages of `ordersTo`: what the order is about follows it. */
const MEANS_TEXT =
  /(?<![\p{L}\p{N}])(?:this|that|these|those|it|following|texts?|e-?mails?|mails?|messages?|letters?|articles?|paragraphs?|sentences?|logs?|errors?|diese[rsnm]?|folgende[nrs]?|nachrichten?|briefe?|artikel|absatz|satz|ce|cet|cette|ceci|texte|courriel|lettre|phrase|suivante?|est[aeo]s?|textos?|correo|mensajes?|carta|artículo|frase|siguiente|quest[aeio]|testo|messaggio|lettera|articolo|seguente|isto|mensagem|artigo|seguinte)(?![\p{L}\p{N}])/iu
/** These only announce orders: "Two things: book a table and tell Mara". */
const ANNOUNCES =
  /(?<![\p{L}\p{N}])(?:things?|tasks?|steps?|to-?dos?|orders?|requests?|dinge|sachen|aufgaben|schritte|choses|tâches|étapes|cosas|tareas|pasos|cose|compiti|passi|coisas|tarefas|passos|do (?:this|the following))\s*$/iu
/** Longer texts, and those of several lines, were pasted. */
const PASTED_MIN = 200
const LAST_LINE_MAX = 120

/** Whether the words before a colon or a line break are an order, and what follows is its text. */
function takesText(head: string, text: string, isColon: boolean): boolean {
  if (!ordersSomething(head) || ANNOUNCES.test(head)) return false
  const isPasted = text.length >= PASTED_MIN || (isColon && text.trim().includes('\n'))
  return isPasted || (isColon && MEANS_TEXT.test(head))
}

/**
 * What the user says in their own words, which alone can order something: not a quotation, and not a text that was pasted
 * behind an order ("Summarise this mail: …") or before one.
 */
export function ownWords(said: string): string {
  const text = withoutQuoted(said).trim()
  const [mark] = /:\s|\n/.exec(text) ?? []
  if (!mark) return text
  const at = text.indexOf(mark)
  const [head, rest] = [text.slice(0, at), text.slice(at + 1)]
  if (takesText(head, rest, mark !== '\n')) return head.trim()
  const lines = text.split('\n')
  const last = lines.at(-1)!.trim()
  const isAfterText =
    lines.length > 1 && text.length >= PASTED_MIN && last.length <= LAST_LINE_MAX && MEANS_TEXT.test(last)
  return isAfterText && ordersSomething(last) ? last : text
}
