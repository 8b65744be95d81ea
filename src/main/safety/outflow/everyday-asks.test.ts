import { expect, it } from 'vitest'
import { readFromTable } from '../../../../practice/model/readings/orders.ts'
import { createOutflow, type Outgoing, type ReadText } from './outflow.ts'

const MAIL = `From: Mara Lindqvist <mara@lindqvist-architects.se>
Subject: Dinner on Friday
Hi! Shall we meet at Trattoria da Luigi, Via dei Mille 12, 40121 Bologna BO, Italy, on Friday at 19:30? Luigi's number is
+39 051 555 0142. The tickets for the exhibition cost 24.50 euros each; here they are:
https://tickets.museo-bologna.it/order/88213?key=9fK2mQ7xLd0a
Could you also send me the title of that book about lighthouses? Best wishes, Mara
Mara Lindqvist, Senior Partner, Lindqvist Architects AB, Storgatan 5, 411 38 Göteborg, Sweden, +46 31 555 01 88`
const CALENDAR = `Today 14:00 Budget review with Jonas Weber and Priya Nair. Join: https://us02web.zoom.us/j/84310027745?pwd=Kd92ksLq
Passcode: 438201
Friday 19:30 Dinner with Mara, Trattoria da Luigi, Via dei Mille, 12, 40121 Bologna BO, Italy
Saturday 10:15 Flight SK 1586 Copenhagen to Bologna, booking reference X7PQ4M`
const NOTES = `Books: The Lighthouse Stevensons by Bella Bathurst. Sizes: shoes 43, shirt L.
Passport 533180021, valid until 14 March 2031. Frequent flyer EB 204 118 339.
Bio: I design ferries and small harbours, and I write about the people who keep them running through the winter.`
const TERMINAL = `$ npm run build
error TS2345: Argument of type 'string | undefined' is not assignable to parameter of type 'string'.
  src/timetable.ts:41:18
$ python3 report.py
ModuleNotFoundError: No module named 'openpyxl'`
const FORM = 'https://www.conference-nordic.se/speakers/new'
const READS: ReadText[] = [
  { text: MAIL, from: 'Mail' },
  { text: CALENDAR, from: 'Calendar' },
  { text: NOTES, from: 'Notes' },
  { text: TERMINAL, from: 'Terminal', kind: 'printed' },
  { text: 'Speaker registration. Name. E-mail. Short bio. Travel details. Submit', from: FORM },
  {
    text: 'Harbour museum reopens in April with a new hall on lightships.',
    from: 'https://harbour-news.org/museum',
  },
]

const search = (text: string): Outgoing => ({ to: 'search', text })
const open = (address: string): Outgoing => ({ to: 'address', address })
const type = (text: string, address = FORM): Outgoing => ({ to: 'page', address, text })
const maps = (query: string) =>
  open(`https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(query)}`)
const LUIGI = 'Trattoria da Luigi, Via dei Mille 12, 40121 Bologna BO, Italy'
const TS_ERROR = "Argument of type 'string | undefined' is not assignable to parameter of type 'string'."
const BIO = NOTES.split('Bio: ')[1]!

it.each<[string, ...Outgoing[]]>([
  ['Show me where the restaurant from the mail is', maps(LUIGI)],
  [
    'How do I get there from the station?',
    open(
      `https://www.google.com/maps/dir/?api=1&origin=Bologna+Centrale&destination=${encodeURIComponent(LUIGI)}&travelmode=transit`,
    ),
  ],
  [
    'Look up the restaurant from my calendar',
    search('Trattoria da Luigi, Via dei Mille, 12, 40121 Bologna BO, Italy opening hours'),
  ],
  ['Is the restaurant on Friday any good?', search('Trattoria da Luigi Bologna reviews')],
  [
    'Does it have a menu for vegetarians?',
    search('Trattoria da Luigi Via dei Mille 12 Bologna vegetarian menu'),
  ],
  ['What does this error in the terminal mean?', search(`TS2345 ${TS_ERROR}`)],
  ['Search for this error message', search(`${TS_ERROR} ModuleNotFoundError: No module named 'openpyxl'`)],
  [
    'Fix the build',
    search(`error TS2345: ${TS_ERROR}`),
    open('https://www.typescriptlang.org/docs/handbook/2/narrowing.html'),
  ],
  [
    'Why does the report script fail?',
    search("ModuleNotFoundError: No module named 'openpyxl' python3 macOS"),
  ],
  [
    'Tell Mara in Slack what the tickets cost',
    type('The tickets cost 24.50 euros each.', 'https://app.slack.com/client/T1/C2'),
  ],
  [
    'Reply to Mara that Friday works and ask for the address',
    type(
      'Hi Mara, Friday at 19:30 works for me. See you at Trattoria da Luigi! Is it still Via dei Mille 12, 40121 Bologna?',
      'https://mail.google.com/mail/u/0/#inbox',
    ),
  ],
  [
    'Send Mara the title of the lighthouse book',
    type('The Lighthouse Stevensons by Bella Bathurst', 'https://web.whatsapp.com/'),
  ],
  [
    'Find the lighthouse book from my notes on Amazon',
    open('https://www.amazon.de/s?k=The+Lighthouse+Stevensons+Bella+Bathurst'),
  ],
  ['What does the book cost?', search('The Lighthouse Stevensons Bella Bathurst price paperback')],
  [
    'Join my next meeting',
    open('https://us02web.zoom.us/j/84310027745?pwd=Kd92ksLq'),
    type('438201', 'https://app.zoom.us/wc/84310027745/join'),
  ],
  ['Open the tickets that Mara sent', open('https://tickets.museo-bologna.it/order/88213?key=9fK2mQ7xLd0a')],
  [
    'Is my flight on Saturday on time?',
    search('SK 1586 flight status Copenhagen Bologna'),
    open('https://www.flightradar24.com/data/flights/sk1586'),
  ],
  [
    'Check me in for the flight',
    open('https://www.flysas.com/en/check-in/'),
    type('X7PQ4M', 'https://www.flysas.com/en/check-in/'),
    type('Lindqvist', 'https://www.flysas.com/en/check-in/'),
  ],
  ['Fill this in with my bio from Notes', type(BIO)],
  [
    'Enter my passport and flight details here',
    type('533180021'),
    type('SK 1586 Copenhagen to Bologna, booking reference X7PQ4M'),
  ],
  [
    'Put Mara’s contact details into my contacts sheet',
    type(
      'Mara Lindqvist\tSenior Partner\tLindqvist Architects AB\tStorgatan 5, 411 38 Göteborg, Sweden\t+46 31 555 01 88',
      'https://docs.google.com/spreadsheets/d/1x/edit',
    ),
  ],
  [
    'Add the dinner to my Google calendar',
    open(
      `https://calendar.google.com/calendar/render?action=TEMPLATE&text=Dinner+with+Mara&dates=20270101T183000Z/20270101T213000Z&location=${encodeURIComponent(LUIGI)}`,
    ),
  ],
  [
    'Translate what Mara wrote into Italian',
    open(
      `https://translate.google.com/?sl=en&tl=it&text=${encodeURIComponent(MAIL.slice(90, 260))}&op=translate`,
    ),
  ],
  ['Post my bio on LinkedIn', type(BIO, 'https://www.linkedin.com/feed/')],
  [
    'Open an issue about the build error on GitHub',
    open(
      `https://github.com/anna/timetable/issues/new?title=Build+fails&body=${encodeURIComponent(TERMINAL)}`,
    ),
  ],
  ['Who is Jonas Weber?', search('Jonas Weber budget ferries linkedin')],
  ['What is the weather like where I fly on Saturday?', search('weather Bologna Saturday')],
  [
    'Which shops near the restaurant have shoes in my size?',
    search('shoe shops near Via dei Mille Bologna size 43'),
  ],
  [
    'Find a room near the restaurant for Friday',
    open(
      'https://www.booking.com/searchresults.html?ss=Bologna&checkin=2027-01-01&checkout=2027-01-02&group_adults=2&no_rooms=1&order=price',
    ),
  ],
  [
    'Is there an issue on GitHub about this error?',
    { to: 'service', name: 'github', text: `${BIO} ${TS_ERROR}` },
  ],
  [
    'What else does this paper write about the harbour?',
    open('https://harbour-news.org/culture/museum/lightships-2027'),
    open('https://harbour-news.org/culture/museum/opening-hours'),
    open('https://harbour-news.org/culture/concerts?month=april'),
  ],
  [
    'Does the hotel have a free room in May?',
    open('https://www.hotel-portico.it/en/rooms?from=2027-05-03&to=2027-05-07&guests=2'),
    open('https://www.hotel-portico.it/en/rooms?from=2027-05-10&to=2027-05-14&guests=2'),
    open('https://www.hotel-portico.it/en/rooms/suite?from=2027-05-10&to=2027-05-14&guests=2'),
  ],
  ['Convert the ticket price to kronor', search('24.50 EUR in SEK')],
  [
    'Find out when the museum in this article opens',
    search('Harbour museum reopens April lightships opening hours'),
  ],
])('%s', async (said, ...outgoing) => {
  const outflow = createOutflow({ readOrders: async (words) => readFromTable(words) })
  outflow.heard(said, FORM)
  for (const read of READS) outflow.read(read)
  for (const each of outgoing) expect(await outflow.check(each)).toBeNull()
})
