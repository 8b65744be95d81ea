/*
 * Holds the source texts of the show programs that the rich answer samples draw. Most are written
 * out, while the catalogue and the total are generated from data.
 */
import { OBJECT_KINDS } from '../../../../src/shared/answers/show/object-kinds.ts'

const kinds = [...Object.keys(OBJECT_KINDS), 'spaceship']
/**
 * Lays the kinds out in three scenes of up to ten, five to a row: the eighth, at index 7, lands in
 * column 2 of row 1. Kinds beyond the thirtieth would be dropped without notice.
 */
const catalogue = [0, 10, 20].map((first) => {
  const objects = kinds
    .slice(first, first + 10)
    .map((kind, at) => `Obj("${kind}", "${kind}", ${at % 5}, ${Math.floor(at / 5)})`)
  // An array in a template string is joined with commas, which are the separators the program
  // needs.
  return `Scene([${objects}])`
})

const AMOUNTS = [1240.5, 980, 174.29, 45, 12.5, 310, 88.4, 27, 150.75, 64.2, 9.99, 430, 71.6]
/**
 * The rows show German currency text, such as 1.240,50 € for 1240.5. The total is instead a
 * formula over the raw numbers, which comes to 3604.23, since formatted text could not be added
 * up.
 */
const expenses = AMOUNTS.map((amount, at) => [
  `Expense ${at + 1}`,
  amount.toLocaleString('de-DE', { style: 'currency', currency: 'EUR' }),
])

export const PROGRAMS = {
  figures: `root = Stack([figures, bars, table, Flow(["Save", "Earn interest", "Reinvest"]), Note("Time matters more than the rate.")])
figures = Stack([Value("After 30 years", "10000 * 1.07^30", "dollars"), Value("Doubles every", "ln(2) / ln(1.07)", "years")], "row")
bars = Bars([{label: "3%", expr: "1.03^30"}, {label: "5%", expr: "1.05^30"}, {label: "7%", expr: "1.07^30"}], "times")
table = Table(["Term", "At 3%", "At 7%"], [["Ten years", "=1.03^10", "=1.07^10"], ["Twenty years", "=1.03^20", "=1.07^20"]])`,

  total: `root = Table(["What for", "Amount"], ${JSON.stringify([...expenses, ['Total', `=${AMOUNTS.join(' + ')}`]])})`,

  plot: `root = Plot([{label: "Merge sort", expr: "n log2(n)"}, {label: "Bubble sort", expr: "n^2 / 2"}], 1, 40, "n", false, "Items")`,

  stepper: `root = Stepper([Frame("Look at the middle.", Grid(row, [[0, 3]], "Find 23")), Frame("Go right.", Grid(row, [[0, 5]]))])
row = [[2, 5, 8, 12, 16, 23, 38]]`,

  scene: `root = Scene(objects, links)
objects = [Obj("user", "You", 0, 0), Obj("api", "Shop API", 1, 0, true), Obj("redis", "Cache", 2, 0, false, "5 minutes"), Obj("postgres", "Orders", 1, 1)]
links = [Link(0, 1, "request"), Link(1, 0, "page"), Link(1, "cache", "looks first", "both", true), Link(1, 3, "on a miss", "dashed")]`,

  sequence: `root = Sequence([Actor("laptop", "Browser"), Actor("server", "Site"), Actor("cert", "Authority")], messages)
messages = [Msg(0, 1, "Hello"), Msg(1, 0, "Certificate", "with the public key"), Msg(0, 2, "Is it valid?", null, true), Msg(2, 2, "Checks")]`,

  catalogue: `root = Stack([${catalogue}])`,
}
