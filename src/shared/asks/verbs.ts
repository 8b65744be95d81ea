const VERBS = new Set(
  `accept add adjust allow analyse analyze append apply approve arrange ask attach bring browse calculate call cancel
  change check choose clean clear click close collapse compare compile compose configure connect continue convert
  copy create crop cut debug decline decrease delete deploy describe disable disconnect dismiss do download drag
  draw dress drop duplicate edit eject enable enter erase exit expand explain export fetch fill find finish fix
  follow forget forward generate get give go grab hide highlight hit import increase insert inspect install
  investigate invite join keep kill launch learn leave locate lock look lower make maximise maximize merge minimise
  minimize move mute navigate open organise organize paste pause pay pick pin play press print publish pull push
  put quit raise read rebase redo refactor refresh reload remember remind remove rename reopen repeat replace reply
  reset resize respond restart restore resume retry revert rewrite rotate run save scan scroll search select send
  set share show shut skip sort start stop submit summarise summarize swap switch sync take tap teach tell tidy
  toggle translate try turn type undo uninstall unmute unpin unzip update upgrade upload use verify visit watch
  write buy`.split(/\s+/),
)

/** These are also nouns or names of apps, so they count as verbs only before an object. */
const VERBS_WITH_OBJECT = new Set(
  `answer archive audit back book bookmark build clone comment commit draft email empty filter flag focus format
  google jump list log mail mark message order plan post record research review schedule sign snap split star test
  text tile track zip zoom`.split(/\s+/),
)

/** Whether the text begins with a verb, so that it reads as a command. */
export function hasVerbHead(text: string): boolean {
  const [, word = '', object] = /^\s*([a-z]+)(?![\w'’-])(\s+\S)?/i.exec(text) ?? []
  const verb = word.toLowerCase()
  return VERBS.has(verb) || (object !== undefined && VERBS_WITH_OBJECT.has(verb))
}

const SHORT_GERUNDS = new Map([
  ['going', 'go'],
  ['using', 'use'],
])
const MIN_GERUND_LETTERS = 6

/** Returns the known verb that an "-ing" word is a form of. "Something" and "morning" have none. */
export function baseOfGerund(word: string): string | undefined {
  const gerund = word.toLowerCase()
  if (gerund.length < MIN_GERUND_LETTERS || !gerund.endsWith('ing')) return SHORT_GERUNDS.get(gerund)
  const stem = gerund.slice(0, -'ing'.length)
  return [stem, `${stem}e`, stem.replace(/(.)\1$/, '$1')].find(
    (verb) => VERBS.has(verb) || VERBS_WITH_OBJECT.has(verb),
  )
}

/** Turns a leading gerund into its base form: "Opening Safari" becomes "open Safari". */
export function ungerund(text: string): string {
  return text.replace(/^\w+ing\b/, (word) => baseOfGerund(word) ?? word)
}
