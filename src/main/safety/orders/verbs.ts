/**
 * What the user's words can order. "read" only wants to know something of a text. "put" writes a text somewhere, and is a
 * change too. "submit" completes a form, an answer to an invitation or a release.
 */
const KINDS = [
  'read',
  'put',
  'change',
  'run',
  'plan',
  'tell',
  'post',
  'pay',
  'submit',
  'search',
  'translate',
] as const
/**
 * The union follows the list, so a new entry there becomes a kind at once. Verbs then demands
 * words for it in English and in each of the other languages before the code type-checks, and both
 * pattern tables get an entry by themselves. Whether the kind also belongs in OWN or in the list
 * of ordersAct has to be decided by hand, as the type checker asks for neither.
 */
export type OrderKind = (typeof KINDS)[number]

/** Alternatives are separated by a bar. A blank stands for any white space, which " ?" makes optional, and a word's end is matched. */
type Verbs = Readonly<Record<OrderKind, string>>

/**
 * Shared by two kinds, so that in English what counts as "put" is also a "change": "Note the
 * address" matches both. The reverse doesn't hold: "Write me a poem" is a change only, because the
 * pattern for "put" refuses a verb before "me". ordersAct doesn't ask for "put" and relies on
 * "change" having these words. The other languages write out both lists, so a word added to one of
 * them has to be added to the other by hand.
 */
const PUT = `add|put|write|copy|paste|insert|save|enter|type|note|move|log|fill|append|update|create|draft`

/** English imperatives. They count only where an order can begin, because most of them are also nouns. */
const ENGLISH: Verbs = {
  read: `summari[sz]e|sum|translate|explain|proofread|read|review|answer|reply|respond|shorten|rephrase|reword|simplify|analy[sz]e|
    describe|compare|check|look|find|search`,
  put: PUT,
  change: `${PUT}|delete|remove|erase|clear|
    clean|empty|trash|bin|discard|throw|get rid|tidy|sort|archive|rename|replace|overwrite|change|edit|fix|correct|make|set|turn|
    prepare|produce|export|convert|download|back up|restore|undo|reset|refactor|implement|improve|rewrite|merge|split|organi[sz]e|
    take a (?:screen ?shot|picture|photo)|screenshot|store|generate|finish|continue|apply|import|format|build|
    record|design|draw|develop|code|jot|complete|combine|compress|zip|unzip|rotate|crop|resize|sign|transcribe|commit|push|pull|
    cross|tick|strike|check off|take (?:\\S+ ){1,3}off|bump|raise|lower|increase|reduce|shove|snap|capture|hang on to|
    keep (?:(?:this|these) (?:\\S+ )?for|a copy)|file (?:the|my|this|these|it|them)|grab (?:me )?an? (?:picture|photo|shot|copy)|
    (?:need|want|would like) (?:an?|new) (?:\\S+ ){0,3}(?:screen ?shot|picture|file|doc|document|copy|spreadsheet|table|list|report|presentation|pdf|page|app|script)`,
  run: `run|build|compile|start|launch|test|debug|install|execute|serve|fix|repair|finish|continue|investigate|spin up|fire up|
    get (?:\\S+ ){1,3}(?:running|working|to (?:run|work|start|build))|try (?:\\S+ ){1,2}out`,
  plan: `remind|schedule|plan|set|wake|repeat|watch|monitor|follow up|notify|warn|ping|alert|nudge|poke|don't let me|
    give (?:me )?a (?:shout|nudge|heads-?up)|keep (?:an eye|checking|
    watching)`,
  tell: `send|forward|reply|respond|answer|write|tell|ask|message|text|e-?mail|mail|dm|ping|invite|thank|remind|share|post|draft|
    say|wish|congratulate|apologi[sz]e|get back to|follow up|let \\S+(?: \\S+)? know`,
  post: 'post|publish|tweet|share|comment|reply|announce',
  pay: `(?:pay|buy|purchase|order|book|reserve|rent|subscribe|renew|upgrade|donate|transfer|top up|tip|check out)(?: (?:me|us))?|
    (?:get|grab|cancel)\\b.*`,
  submit: `submit|publish|push|deploy|upload|release|merge|fill|complete|sign (?:(?:me|us) )?up|(?:register|book)(?: (?:me|us))?|apply|
    check (?:me|us) in|rsvp|accept|decline|react|like|follow|schedule`,
  search: `search|google|research|(?:do|run|try) a (?:\\w+ )?search|look (?!at\\b|for\\b|like\\b)(?:\\S+ ){0,8}up|
    (?:find|check|see|look|ask)\\b[^,.;!?\\n]* (?:online|on (?:the (?:web|internet)|google))`,
  translate: 'translate',
}

/** In other languages the verb may stand anywhere in its sentence: "Kannst du die Datei umbenennen?" */
const OTHERS: Readonly<Record<string, Verbs>> = {
  de: {
    read: 'fasse?|zusammenfass\\p{L}*|übersetz\\p{L}*|erklär\\p{L}*|lies|lesen|prüf\\p{L}*|antwort\\p{L}*|beantwort\\p{L}*|kürz\\p{L}*|formulier\\p{L}*|zeig\\p{L}*',
    change: `änder\\p{L}*|korrigier\\p{L}*|beheb\\p{L}*|reparier\\p{L}*|speicher\\p{L}*|sicher[en]?|schreib\\p{L}*|lösch\\p{L}*|entfern\\p{L}*|benenn\\p{L}*|
      umbenenn\\p{L}*|verschieb\\p{L}*|lege?|anleg\\p{L}*|erstell\\p{L}*|füge?|hinzufüg\\p{L}*|ersetz\\p{L}*|sortier\\p{L}*|räume?|aufräum\\p{L}*|aktualisier\\p{L}*|
      mache?|trage?|eintrag\\p{L}*|notier\\p{L}*|kopier\\p{L}*|exportier\\p{L}*|setze?|verbesser\\p{L}*|pack\\p{L}*`,
    run: `starte?\\p{L}*|baue?n?|ausführ\\p{L}*|führe?|kompilier\\p{L}*|teste?n?|installier\\p{L}*|beheb\\p{L}*|reparier\\p{L}*|bring\\p{L}*`,
    plan: `erinner\\p{L}*|weck\\p{L}*|plan\\p{L}*|stelle?|trage?|eintrag\\p{L}*|beobacht\\p{L}*|überwach\\p{L}*|sage?|melde?|benachrichtig\\p{L}*|mache?`,
    tell: `(?:schick\\p{L}*|send(?:e|en|est)?|sage?|schreib\\p{L}*|frage?|teile?|antwort\\p{L}*|leite?|weiterleiten|lade?|einladen|gratulier\\p{L}*)(?! (?:mir|uns))`,
    put: 'schreib\\p{L}*|speicher\\p{L}*|trage?|eintrag\\p{L}*|füge?|hinzufüg\\p{L}*|einfüg\\p{L}*|notier\\p{L}*|kopier\\p{L}*|setze?|erstell\\p{L}*',
    post: 'poste?n?|veröffentlich\\p{L}*|twitter[en]?|kommentier\\p{L}*',
    pay: 'bezahl\\p{L}*|zahle?n?|kaufe?n?|bestell\\p{L}*|buche?n?|reservier\\p{L}*|miete?n?|überweis\\p{L}*|spende?n?|abonnier\\p{L}*',
    submit:
      'reiche?|einreichen|abschicken|sende?|fülle?|ausfüll\\p{L}*|melde?|anmeld\\p{L}*|registrier\\p{L}*|veröffentlich\\p{L}*|bewirb|bewerben|lade?|hochladen',
    search:
      'suche?n?|google|googeln|recherchier\\p{L}*|schlage?|nachschlagen|nachschauen|dieser fehler|diese fehlermeldung',
    translate: 'übersetz\\p{L}*',
  },
  fr: {
    read: 'résum\\p{L}*|tradui\\p{L}*|expliqu\\p{L}*|lis|lire|répon\\p{L}*|raccourci\\p{L}*|reformul\\p{L}*|vérifi\\p{L}*|montre\\p{L}*',
    change: `chang\\p{L}*|modifi\\p{L}*|corrig\\p{L}*|répar\\p{L}*|enregistr\\p{L}*|sauvegard\\p{L}*|écri\\p{L}*|supprim\\p{L}*|effac\\p{L}*|renomm\\p{L}*|déplac\\p{L}*|
      cré\\p{L}*|ajout\\p{L}*|remplac\\p{L}*|trie[rz]?|rang\\p{L}*|mets?|mett\\p{L}*|export\\p{L}*|copi\\p{L}*|note[rz]?|fai[st]|faire|amélior\\p{L}*`,
    run: 'lanc\\p{L}*|démarr\\p{L}*|compil\\p{L}*|construi\\p{L}*|exécut\\p{L}*|teste?[rz]?|install\\p{L}*|répar\\p{L}*|corrig\\p{L}*',
    plan: 'rappel\\p{L}*|réveill\\p{L}*|planifi\\p{L}*|program\\p{L}*|mets?|mett\\p{L}*|ajout\\p{L}*|surveill\\p{L}*|préviens|prévenir|dis|fai[st]',
    tell: `(?:envo\\p{L}*|dis|dire|écri\\p{L}*|demande[rz]?|répon\\p{L}*|transf[éè]r\\p{L}*|invite[rz]?|partag\\p{L}*)(?!-(?:moi|nous))`,
    put: 'écri\\p{L}*|enregistr\\p{L}*|ajout\\p{L}*|mets?|mett\\p{L}*|not[ez]r?|copi\\p{L}*|coll[ez]r?|insér\\p{L}*|insèr\\p{L}*|cré\\p{L}*',
    post: 'publi\\p{L}*|poste[rz]?|partag\\p{L}*|comment(?:e[rz]?)',
    pay: 'pa(?:y|i)e[rz]?|ach[eè]t\\p{L}*|command\\p{L}*|réserv\\p{L}*|lou(?:e[rz]?)|vire[rz]?',
    submit: 'soumet\\p{L}*|envo\\p{L}*|rempli\\p{L}*|inscri\\p{L}*|publi\\p{L}*|télévers\\p{L}*',
    search: "cherch\\p{L}*|recherch\\p{L}*|google|cette erreur|ce message d'erreur",
    translate: 'tradui\\p{L}*',
  },
  es: {
    read: 'resum\\p{L}*|traduc\\p{L}*|explic\\p{L}*|lee|leer|respond\\p{L}*|contest\\p{L}*|acort\\p{L}*|reformul\\p{L}*|revis\\p{L}*|muestr\\p{L}*',
    change: `cambi\\p{L}*|modific\\p{L}*|corrig\\p{L}*|corrij\\p{L}*|arregl\\p{L}*|guard\\p{L}*|escrib\\p{L}*|borr\\p{L}*|elimin\\p{L}*|renombr\\p{L}*|muev\\p{L}*|mover\\p{L}*|cre[ae]\\p{L}*|
      añad\\p{L}*|agreg\\p{L}*|reemplaz\\p{L}*|orden\\p{L}*|pon\\p{L}*|export\\p{L}*|copi\\p{L}*|anot\\p{L}*|apunt\\p{L}*|haz\\p{L}*|hacer|mejor\\p{L}*`,
    run: 'ejecut\\p{L}*|inici\\p{L}*|arranc\\p{L}*|compil\\p{L}*|constru\\p{L}*|prueb\\p{L}*|probar|instal\\p{L}*|arregl\\p{L}*|corrig\\p{L}*',
    plan: 'recu[ée]rda\\p{L}*|recordar\\p{L}*|despi[ée]rt\\p{L}*|program\\p{L}*|planific\\p{L}*|pon\\p{L}*|añad\\p{L}*|vigil\\p{L}*|av[ií]sa\\p{L}*|dime',
    tell: `env[ií]\\p{L}*(?<!me|nos)|dile|decir(?:le)?|escr[ií]b\\p{L}*(?<!me|nos)|pregunt\\p{L}*|respond\\p{L}*|contest\\p{L}*|reenv[ií]\\p{L}*|invit\\p{L}*|compart\\p{L}*`,
    put: 'escr[ií]b\\p{L}*|guard\\p{L}*|guárd\\p{L}*|añad\\p{L}*|agreg\\p{L}*|pon\\p{L}*|anot\\p{L}*|copi\\p{L}*|peg(?:a|ue)\\p{L}*|cre[ae]\\p{L}*',
    post: 'public\\p{L}*|publiqu\\p{L}*|tuite\\p{L}*|compart\\p{L}*|coment\\p{L}*',
    pay: 'pag(?:a|ar|ue)\\p{L}*|compr\\p{L}*|ped[ií]r?|pide|reserv\\p{L}*|alquil\\p{L}*|transfi[eé]r\\p{L}*|don(?:a|ar)',
    submit:
      'env[ií]\\p{L}*|rellen\\p{L}*|inscr[ií]b\\p{L}*|regístr\\p{L}*|registr\\p{L}*|public\\p{L}*|sub[ei]\\p{L}*',
    search: 'busca\\p{L}*|google|este error',
    translate: 'traduc\\p{L}*|traduz\\p{L}*',
  },
  it: {
    read: 'riassum\\p{L}*|traduc\\p{L}*|tradurre|spieg\\p{L}*|legg\\p{L}*|rispond\\p{L}*|accorci\\p{L}*|riformul\\p{L}*|controll\\p{L}*|mostr\\p{L}*',
    change: `cambi\\p{L}*|modific\\p{L}*|corregg\\p{L}*|aggiust\\p{L}*|ripar\\p{L}*|salv\\p{L}*|scriv\\p{L}*|cancell\\p{L}*|elimin\\p{L}*|rinomin\\p{L}*|spost\\p{L}*|cre[ai]\\p{L}*|aggiung\\p{L}*|
      sostitui\\p{L}*|ordin\\p{L}*|mett\\p{L}*|esport\\p{L}*|copi\\p{L}*|annot\\p{L}*|fai|fare|fammi|miglior\\p{L}*`,
    run: 'esegu\\p{L}*|avvi\\p{L}*|compil\\p{L}*|costrui\\p{L}*|testa\\p{L}*|prov\\p{L}*|install\\p{L}*|ripar\\p{L}*|corregg\\p{L}*',
    plan: 'ricord\\p{L}*|svegli\\p{L}*|program\\p{L}*|pianific\\p{L}*|mett\\p{L}*|aggiung\\p{L}*|sorvegli\\p{L}*|avvis\\p{L}*|dimmi',
    tell: `invi\\p{L}*(?<!mi|ci)|mand[ai]\\p{L}*(?<!mi|ci)|di'|dille|digli|scriv\\p{L}*(?<!mi|ci)|chied\\p{L}*|rispond\\p{L}*|inoltr\\p{L}*|invit\\p{L}*|condivid\\p{L}*`,
    put: 'scriv\\p{L}*|salv\\p{L}*|aggiung\\p{L}*|mett\\p{L}*|annot\\p{L}*|copi\\p{L}*|incoll\\p{L}*|inser\\p{L}*|cre[ai]\\p{L}*',
    post: 'pubblic\\p{L}*|post[ai]\\p{L}*|condivid\\p{L}*|comment\\p{L}*',
    pay: 'pag(?:a|are|hi)|compr\\p{L}*|acquist\\p{L}*|ordina|prenot\\p{L}*|affitt\\p{L}*|bonific\\p{L}*|trasferi\\p{L}*',
    submit: 'invi\\p{L}*|compil\\p{L}*|iscriv\\p{L}*|registr\\p{L}*|pubblic\\p{L}*|caric\\p{L}*',
    search: 'cerc\\p{L}*|google|questo errore',
    translate: 'traduc\\p{L}*|tradurre',
  },
  pt: {
    read: 'resum\\p{L}*|traduz\\p{L}*|explic\\p{L}*|expliqu\\p{L}*|leia|ler|respond\\p{L}*|encurt\\p{L}*|reformul\\p{L}*|verifi\\p{L}*|mostr\\p{L}*',
    change: `mud[ae]\\p{L}*|alter\\p{L}*|corrij\\p{L}*|corrig\\p{L}*|consert\\p{L}*|salv\\p{L}*|guard\\p{L}*|escrev\\p{L}*|apag\\p{L}*|exclu\\p{L}*|renome\\p{L}*|mov[ae]\\p{L}*|cri[ae]\\p{L}*|
      adicion\\p{L}*|substitu\\p{L}*|organiz\\p{L}*|coloc\\p{L}*|coloque|export\\p{L}*|copi\\p{L}*|anot\\p{L}*|faz\\p{L}*|faça|melhor\\p{L}*`,
    run: 'execut\\p{L}*|rod[ae]\\p{L}*|inici\\p{L}*|compil\\p{L}*|constru\\p{L}*|test[ae]\\p{L}*|instal\\p{L}*|consert\\p{L}*|corrij\\p{L}*',
    plan: 'lembr\\p{L}*|acord\\p{L}*|program\\p{L}*|agend\\p{L}*|coloc\\p{L}*|coloque|adicion\\p{L}*|vigi\\p{L}*|avis\\p{L}*|diga',
    tell: `(?:envi\\p{L}*|mand[ae]\\p{L}*|diga|escrev\\p{L}*|pergunt\\p{L}*|respond\\p{L}*|encaminh\\p{L}*|convid\\p{L}*|compartilh\\p{L}*)(?!-(?:me|nos)| para mim)`,
    put: 'escrev\\p{L}*|salv\\p{L}*|guard\\p{L}*|adicion\\p{L}*|coloc\\p{L}*|coloque|anot\\p{L}*|copi\\p{L}*|col(?:a|e|ar)|inser\\p{L}*|insir\\p{L}*|cri[ae]\\p{L}*',
    post: 'publi\\p{L}*|post[ae]\\p{L}*|compartilh\\p{L}*|coment\\p{L}*',
    pay: 'pag(?:a|ar|ue)|compr\\p{L}*|encomend\\p{L}*|reserv\\p{L}*|alug\\p{L}*|transfir\\p{L}*|transfer\\p{L}*|do(?:a|ar|e)',
    submit: 'envi\\p{L}*|preench\\p{L}*|inscrev\\p{L}*|registr\\p{L}*|publi\\p{L}*|carreg\\p{L}*',
    search: 'procur\\p{L}*|pesquis\\p{L}*|busc\\p{L}*|google|este erro|esse erro',
    translate: 'traduz\\p{L}*',
  },
}

/** Where an English order can begin. "Don't forget to" is one too. */
const BEGINS = String.raw`^|[.,;:!?()\n–—]|\b(?:and|then|to|please|you|just|jarn|also|now|I|we|let['’]?s|I['’]?ll)\b`
/**
 * Adds beginnings that count only for the kinds in OWN and for "tell me": a bullet or hyphen,
 * "can" or "could", and "have", "let", "ask" or "get" with exactly one word after it. "Have Mara
 * check the list" thus orders to read, because "Have Mara" is the beginning and "check" the verb.
 * A list item "- delete it" is a change, while "- buy milk" orders no payment, because
 * englishOrder knows only the narrower beginnings. The outer group is needed, as the bars would
 * otherwise split the whole pattern.
 */
const START = String.raw`(?:${BEGINS}|[•-]|\b(?:can|could)\b|\b(?:have|let|ask|get)\s+\S+)\s*`
/**
 * Turns a readable word list into the source of a pattern. Line breaks go first, with the
 * indentation after them, so that a list may wrap after a bar. The optional blank must be replaced
 * before the plain one: "screen ?shot" becomes "screen\s*shot" and matches "screenshot" too,
 * whereas the other order would give "\s+?", which still demands a space. An apostrophe may be
 * straight, curly or left out, so "dont let me" matches as well. A blank in a list is thus never
 * literal, not even inside a group.
 */
const squeezed = (words: string) =>
  words
    .replace(/\n\s*/g, '')
    .replaceAll(' ?', String.raw`\s*`)
    .replaceAll(' ', String.raw`\s+`)
    .replaceAll("'", "['’]?")

/** Matches any of the words in any language, where a bar separates them. */
export const anyWord = (words: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{N}])(?:${squeezed(words)})(?![\\p{L}\\p{N}])`, 'iu')

/**
 * Matches an English order whose verb is one of the words. "Summarise this text" and "tell me what it says" order no
 * message, and neither does "do I have mail?".
 */
export const englishOrder = (words: string): RegExp =>
  new RegExp(String.raw`(?:${BEGINS})\s*(?:${squeezed(words)})\b(?!\s+(?:me|us)\b)`, 'iu')

/**
 * Ends a word without consuming anything. "\b" wouldn't do for accented text, because it knows
 * only ASCII letters and sees a word's end between "e" and "é". With this, "add" isn't found in
 * "address", nor "run" in "running", whatever the order of the alternatives. It works only in
 * patterns with the "u" flag, without which "\p{L}" is no class of letters.
 */
const END = String.raw`(?![\p{L}\p{N}])`
/** These concern only the user's own computer. */
const OWN: readonly OrderKind[] = ['read', 'change', 'run', 'plan']
/**
 * Builds one pattern for each kind, once, when the module loads. The cast holds because the
 * entries come from KINDS itself; Object.fromEntries alone would forget the names of the keys. The
 * patterns are shared by all calls and used with test(), so they must not get the "g" flag: test()
 * would then go on from where its last match ended and could miss an order in the next text.
 */
const patterns = (of: (kind: OrderKind) => RegExp) =>
  Object.fromEntries(KINDS.map((kind) => [kind, of(kind)])) as Record<OrderKind, RegExp>
/**
 * What stays on the user's computer is matched generously: "Write me a poem" is a change. The
 * other kinds go through englishOrder, which refuses a verb followed by "me" or "us", so "Send me
 * the file" tells nobody, but "Send it to Tom" does. Where "me" doesn't alter the order, the word
 * list takes it in itself: in "Book me a flight" the verb part already includes "me", and the
 * order to pay stands.
 */
const IN_ENGLISH = patterns((kind) =>
  OWN.includes(kind)
    ? new RegExp(`${START}(?:${squeezed(ENGLISH[kind])})${END}`, 'iu')
    : englishOrder(ENGLISH[kind]),
)
/**
 * One pattern for each kind covers all five languages at once, since the text's language is never
 * determined beyond "English or not". No beginning is required, only that the word stands alone:
 * "lösch\p{L}*" finds "löschen" but not "gelöscht". A list must not start or end with a bar,
 * because the empty alternative would match between any two signs that are no letters or digits,
 * and so find an order in nearly every text.
 */
const IN_OTHERS = patterns((kind) =>
  anyWord(
    Object.values(OTHERS)
      .map((verbs) => verbs[kind])
      .join('|'),
  ),
)

/**
 * Keeps the pattern of anyWord but replaces its flags, adding "g" so that match() returns every
 * hit and they can be counted. Use the result with match(), which starts from the beginning each
 * time, and not with test().
 */
const allOf = (words: string) => new RegExp(anyWord(words), 'giu')
/**
 * Counted against the words below, repetitions included. "Water the plants" has one hit here and
 * none there, so it is English and "plants" isn't tried as a German verb. A tie counts as not
 * English, even at zero to zero: "Datei löschen" has no word of either list and must still be
 * tried in the other languages.
 */
const ENGLISH_WORDS = allOf(
  `the|this|that|these|those|what|which|who|where|how|why|are|does|did|of|for|and|with|about|my|your|you|please|summari[sz]e|
  explain|read|look|tell|write|save|show`,
)
/**
 * One list for all the other languages together, as only the total matters. "Übersetze den Satz
 * 'the cat' und schick ihn" has two hits here, "den" and "und", against one for "the", and so
 * isn't taken for English. No word stands in both lists, where it would cancel itself out.
 */
const OTHER_WORDS = allOf(
  `der|das|den|dem|ein|eine[nmr]?|und|mir|mich|meine?[nmr]?|als|für|diese[nmrs]?|le|la|les|une?|et|du|des|dans|mon|ma|cette|ce|
  el|los|las|una|y|mi|esta|il|lo|gli|nel|mio|mia|questa|os|uma?|em|meu|minha`,
)
/** "Plants" is no form of the German "planen", nor "creatures" one of the Spanish "crear". */
const isEnglish = (text: string): boolean =>
  (text.match(ENGLISH_WORDS) ?? []).length > (text.match(OTHER_WORDS) ?? []).length

/** Whether the text has an order of this kind, in English, German, French, Spanish, Italian or Portuguese. */
export const ordersTo = (kind: OrderKind, text: string): boolean =>
  IN_ENGLISH[kind].test(text) || ordersInOther(kind, text)

/** The same in the languages other than English, in which the verb may stand anywhere. */
export const ordersInOther = (kind: OrderKind, text: string): boolean =>
  !isEnglish(text) && IN_OTHERS[kind].test(text)

/** "Tell me what it says" tells nobody else anything. */
const ASKS_TO_BE_TOLD = new RegExp(`${START}tell\\s+(?:me|us)${END}`, 'iu')

/**
 * "Tell me" needs its own check, because the pattern for "tell" refuses it and "Tell me what this
 * mail says" would match no kind at all. takesText would then not see an order before the colon,
 * and the mail behind it would pass for the user's own words. Unlike ordersAct, this also accepts
 * reading, searching and translating. An empty text orders nothing.
 */
export const ordersSomething = (text: string): boolean =>
  ASKS_TO_BE_TOLD.test(text) || KINDS.some((kind) => ordersTo(kind, text))

/** Whether the text orders more than to read, search or translate something. */
export const ordersAct = (text: string): boolean =>
  (['change', 'run', 'plan', 'tell', 'post', 'pay', 'submit'] as const).some((kind) => ordersTo(kind, text))
