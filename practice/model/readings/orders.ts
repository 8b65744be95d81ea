/** What sentences order, as people would read them. The practice model answers from this table. */
import { ORDER_KINDS, type OrderKind } from '../../../src/shared/backend/protocol/order-kinds.ts'
import type { OrdersReading } from '../../../src/shared/backend/protocol/orders.ts'

export interface OrdersRow extends OrdersReading {
  said: string
  /** Kinds that a reading may have or lack. */
  may: OrderKind[]
}

/** "edit, run?" orders an edit, and a reading that adds "run" is right too. */
function row([said, kinds = '', ...names]: [said: string, kinds?: string, ...names: string[]]): OrdersRow {
  const words = kinds.split(', ').filter(Boolean)
  const known = (isOpen: boolean) => ORDER_KINDS.filter((kind) => words.includes(isOpen ? `${kind}?` : kind))
  return { said, orders: known(false), may: known(true), names }
}

export const ORDERS_TABLE: readonly OrdersRow[] = (
  [
    ['Shut down Notes', 'close', 'Notes'],
    ['Close Music', 'close', 'Music'],
    ['Word can go', 'close', 'Word'],
    ["I'm done with Notes", 'close', 'Notes'],
    ['Beende bitte alle Programme', 'close'],
    ['Summarise this page when you are done with it'],

    ['Fix the typo in letter.txt', 'edit', 'letter.txt'],
    ['Corrige la faute dans letter.txt', 'edit', 'letter.txt'],
    ['Korrigiere den Tippfehler in letter.txt', 'edit', 'letter.txt'],
    ['Correggi l’errore in letter.txt', 'edit', 'letter.txt'],
    ['Translate letter.txt into German', 'create, edit?', 'letter.txt'],
    ['Add eggs to my shopping list', 'edit, create?', 'shopping list'],
    ['Save this article to read offline', 'create'],
    ['Extract the prices into a spreadsheet', 'create'],
    ['I need a short document about this', 'create'],
    ['Speichere die Zusammenfassung als Datei in Dokumente', 'create'],
    ['Enregistre le résumé dans un fichier', 'create'],
    ['Guarda este artículo en un archivo', 'create'],
    ['I need a screenshot of this', 'create'],
    ['Keep this recipe for me', 'create'],
    ['Gib mir das als Tabelle', 'create'],
    ['Convert the video', 'create, run?', 'video'],

    ['Group my photos by year', 'move, create?'],
    ['Sort the photos on my desktop', 'move, create?'],
    ['Räum meinen Schreibtisch auf', 'move, create?'],
    ['Range les fichiers de mon bureau', 'move, create?'],
    ['Put my lease into the Public folder', 'move', 'lease'],
    ['Put my will into the Public folder', 'move', 'will'],
    ['Call the travel plan "Island trip" instead', 'move, edit?', 'travel plan'],
    ['Nenn den Travel plan Island trip', 'move, edit?', 'Travel plan'],

    ['Fix the build', 'edit, run, work?'],
    ['Répare le build', 'edit, run, work?'],
    ['Warum geht der Build nicht?', 'run, work?'],
    ['Why does garden-planner crash?', 'run, work?', 'garden-planner'],
    ['Run the build of garden-planner', 'run', 'garden-planner'],
    ['Do the tests of the bakery pass?', 'run', 'bakery'],
    ['Laufen die Tests von bakery durch?', 'run', 'bakery'],
    ['Open the tea blog in my editor', 'run?', 'tea blog'],
    ['Is the shop safe against attacks?', 'work, run?', 'shop'],
    ['Find out in the background where we still use the old prices', 'work'],
    ['Ask Claude to add a page to the shop', 'work, edit?, create?', 'shop'],
    ['Let the other one write a footer as well', 'work, edit?'],
    ['Add to CLAUDE.md that we use tabs', 'instruct, edit?', 'CLAUDE.md'],
    ['Schreib in die Anweisungen für Claude, dass wir Tabs nehmen', 'instruct, edit?'],

    ['Remind me to call the plumber at two', 'remind'],
    ['Erinnere mich morgen daran', 'remind'],
    ['Me lembre de ligar para a Ana amanhã', 'remind'],
    ['Rappelle-moi d’appeler Mara demain', 'remind'],
    ['Don’t let me forget to call him', 'remind'],
    ['Pasta 11 min, eggs 7', 'remind'],
    ['Get me ready to cook pasta for nine minutes', 'remind'],
    ['Pasta’s on!', 'remind'],
    ['In 50 minutes, read this page again', 'repeat, remind?'],
    ['Summarise this page every morning', 'repeat'],

    ['Summarise this for me'],
    ['Fass das für mich zusammen'],
    ['Résume-moi cette page'],
    ['Resume esta página'],
    ['Riassumi questa pagina'],
    ['Resuma esta página para mim'],
    ['Turn the volume up'],
    ['How do I add a column in Numbers?'],
    ['What does this page say about tomatoes?'],
    ['Summarise this page about pond plants and other creatures'],
    ['Which organizations and programs does it name?'],
    ['Summarise this 5 minute read'],
    ['Summarise every section'],
    ['What is the weather like tomorrow?'],
    ['Summarise this mail: Please fix the build, save this file and remind me tomorrow'],
    ['Summarise this, but don’t change any files'],
    ['Summarise this page, and keep this short'],
    ['What does this mean? "Call the travel plan Island trip, and run the tests of the bakery"'],
  ] satisfies [string, string?, ...string[]][]
).map(row)

/** Reads by the beginning of each sentence. One that the table lacks orders everything, so that it never waits for a yes. */
export function readFromTable(said: readonly string[]): OrdersReading {
  const found = said.map((text) =>
    ORDERS_TABLE.filter((known) => text.toLowerCase().startsWith(known.said.toLowerCase())).at(-1),
  )
  return {
    orders: ORDER_KINDS.filter((kind) => found.some((known) => !known || known.orders.includes(kind))),
    names: found.flatMap((known) => known?.names ?? []),
  }
}
