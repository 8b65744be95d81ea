/*
 * Tests memory commands, memory questions and the personal context through whole sentences,
 * checking replies and what is left in memory. `personal` wires the real parts around a page
 * memory made for tests, fresh for each call. `say` sends an ask the way the page would and
 * remembers what the reply was about, so the order of calls within a case matters: a "yes" or "no,
 * the 4th" gets its meaning from the ask before it. `note` puts a text straight into memory
 * without that effect. Where `say` gives undefined, the ask goes on to the other routes.
 */
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { MemoryEvidenceResult, ReadEvidence } from '../../../shared/memory/evidence.ts'
import { isCurrent, type MemoryDraft } from '../../../shared/memory/item.ts'
import type { SavedSkill } from '../../../shared/ranking/relevant-skills.ts'
import { emptyUserModel } from '../../../shared/user-model/fold.ts'
import { applyUserModelOps, type UserModelOp } from '../../../shared/user-model/ops.ts'
import { StyleCommands } from '../../shared/answer-style/style-commands.ts'
import { StyleInForce } from '../../shared/answer-style/style-in-force.ts'
import { testPageMemory } from '../../shared/memory/page-memory.testing.ts'
import { MemoryCommands } from './commands/memory-commands.ts'
import { createPersonalAsks } from './personal-asks.ts'
import { createPersonalContext } from './personal-context.ts'
import type { PersonalMemoryReply } from './replies.ts'

/**
 * A user model held in a variable. Each goal is spread last, so a case can mark it as confirmed;
 * without that it counts as a guess from reflection.
 */
function userModel(...goals: { text: string; confirmed?: boolean }[]) {
  const ops = goals.map((goal) => ({ op: 'add', kind: 'goal', source: 'reflection', ...goal }))
  // Replaced as a whole by later changes, which is why `currentUserModel` is a function and reads
  // the variable anew.
  let { model } = applyUserModelOps(emptyUserModel(), ops, 1)
  return {
    currentUserModel: () => model,
    async applyUserModelOps(changes: readonly UserModelOp[]) {
      model = applyUserModelOps(model, changes, 2).model
    },
  }
}

function personal({
  evidence,
  getSkills,
  getDevToolsState,
  model = userModel(),
}: {
  model?: ReturnType<typeof userModel>
  evidence?: ReadEvidence
  getSkills?(): Promise<SavedSkill[]>
  getDevToolsState?: Parameters<typeof createPersonalContext>[0]['getDevToolsState']
} = {}) {
  const memory = testPageMemory()
  const style = new StyleInForce(memory, () => true)
  // Handed to the commands as a function, since its value changes with each `say`.
  let about: PersonalMemoryReply['about']
  const asks = createPersonalAsks({
    memory,
    styleCommands: new StyleCommands(style, memory.memoryEnabled),
    memoryCommands: new MemoryCommands(memory, model, () => about),
    evidence,
  })
  // Spreading the asks here lets a case call them directly, and spreading them into the loader
  // gives it `isPersonalMemoryAsk`.
  return {
    ...asks,
    loader: createPersonalContext({
      ...asks,
      memory,
      style,
      getSkills,
      getDevToolsState,
      currentProject: () => ({}),
    }),
    memory,
    // The context is empty, so there is no current project or thread. A case that needs one calls
    // `resolvePersonalMemoryAsk` itself.
    async say(ask: string) {
      const reply = await asks.resolvePersonalMemoryAsk(ask, {})
      // An ask that resolves to nothing clears it too, so a later denial can't refer to an older
      // reply.
      about = reply?.about
      return reply?.text
    },
    // Skips the command parser, so the commands don't know this text as the note just saved, and
    // "forget that" doesn't find it. `more` comes last and can override the kind and the source.
    note: (text: string, more: Partial<MemoryDraft> = {}) =>
      memory.remember({ kind: 'fact', text, source: 'explicit', ...more }),
  }
}

it.each([
  ['Hey, could you remember that I park on level 3?', true],
  ["remember that I'm vegan", true],
  ['what have you learned about me', true],
  ['what did we decide for the shop project', true],
  ['when was the last audit', true],
  ['remember that I live in a small flat', true],
  ['remember that I live in Berlin', false],
  ['remember that I live in Berlin with my wife', true],
  ['remember to call Mum at five', false],
  ['remember that I have to call Mum at 5', false],
  ['remember that I have to take the bus to work', true],
  ['remember this page', false],
  ['don’t forget my flight', false],
  ['remember that for next time', false],
  ['remember that time we went to Rome', false],
  ['remember that time is money', true],
  ['do you remember what I said yesterday?', false],
  ['remember for Friday: call Ben', false],
  ['remember for payday: pay the rent', false],
  ['remember that I like tea and then open Safari', false],
  ['I can never remember that', false],
  ['forget it', false],
  ['forget the meeting', false],
  ['forget that plan', false],
  ['actually I want the blue one', false],
  ['what do you know about black holes', false],
  ['show my saved passwords', false],
  ['run an audit', false],
  ['use git to show the last commit', false],
  ['how do I see my latest pull requests', false],
  ['can you show the git history of garden', true],
  ['latest commits in garden', true],
  ['amend the last commit', false],
  ['the last commit was wrong, undo it', false],
  ['review my latest PR', false],
  ['when is our tax audit?', false],
  ['when is the PR meeting?', false],
])('"%s" is an ask about memory: %s', (ask, expected) =>
  expect(personal().isPersonalMemoryAsk(ask)).toBe(expected),
)

describe('memory commands', () => {
  // Both checks are needed: a refusal in words would mean little if the text had been stored all
  // the same.
  it('never saves a password', async () => {
    const { say, memory } = personal()
    expect(await say('remember that my wifi password is hunter2')).toMatch(/never keep/)
    expect(memory.readMemory()).toEqual([])
  })

  it('replaces the note that a correction is about, and no other', async () => {
    const { say, note } = personal()
    for (const text of ['The team lunch is on Monday', 'The team has nine people']) note(text)
    await say('Correction: the team lunch is on Friday')
    // The pattern wants a heading and exactly two bullets, up to the end of the reply. A leftover
    // Monday note would make a third bullet and fail. The corrected note carries the date from
    // which it holds.
    expect(await say('what do you remember about the team')).toMatch(
      /^[^\n]+(?:\n• .*(?:Friday \(as of .+\)|people)){2}$/,
    )
  })

  // The last column is what still holds after both sentences. A new value for the same thing
  // replaces the old one, as with a shoe size of 9 and then 10. A passing state such as "on leave"
  // or "out of ink" is no new value, so both notes stay. A person can have several sons, so a
  // second one is added. With "actually", a sentence that doesn't fit the old value changes
  // nothing: "my budget is tight" leaves the 500 euros alone.
  it.each([
    ['my dentist is Dr. Lee', 'actually, my dentist is Dr. Kim', ['my dentist is Dr. Kim']],
    ['my boss is tom', 'correction: my boss is anna', ['my boss is anna']],
    ['my dog is called Rex', 'That’s wrong, my dog is called Max', ['my dog is called Max']],
    ['Your name is Samuel.', 'remember my name’s Sam', ['my name is Sam']],
    ['Your name is Samuel.', 'remember I’d like to be called Sam', ['I’d like to be called Sam']],
    ['The user would like to be called Sam', 'remember my name is Samuel', ['my name is Samuel']],
    ['Your name is Samuel.', 'remember that I go by the name of Sam', ['I go by the name of Sam']],
    ['Your name is Samuel.', 'remember that I go by bus', ['Your name is Samuel.', 'I go by bus']],
    ['Your name is Samuel.', 'remember that I go by she/her', ['Your name is Samuel.', 'I go by she/her']],
    ['my manager is Jo', 'remember my manager is on leave', ['my manager is Jo', 'my manager is on leave']],
    [
      'my manager is Jo',
      'remember my manager is busy in May',
      ['my manager is Jo', 'my manager is busy in May'],
    ],
    [
      'my default printer is the HP',
      'remember my default printer is broken',
      ['my default printer is the HP', 'my default printer is broken'],
    ],
    [
      'my default printer is the HP',
      'remember my default printer is out of ink',
      ['my default printer is the HP', 'my default printer is out of ink'],
    ],
    ['my shoe size is a 9', 'remember my shoe size is a 10', ['my shoe size is a 10']],
    ['my preferred tone is kind', 'remember my preferred tone is strict', ['my preferred tone is strict']],
    ['I’m vegan', 'remember that I’m not vegan anymore', ['I’m not vegan anymore']],
    ['I’m vegan', 'No, I’m not vegan', ['I’m not vegan']],
    ['I’m 34', 'remember that I’m 35', ['I’m 35']],
    ['my budget is 500 euros', 'actually my budget is tight', ['my budget is 500 euros']],
    ['my budget is 500 euros', 'keep in mind that my budget is 600, please', ['my budget is 600']],
    ['The user is allergic to nuts', 'remember I’m allergic to nuts', ['I’m allergic to nuts']],
    ['my son is Ben', 'remember that my son is Tim', ['my son is Ben', 'my son is Tim']],
    ['my sister is Anna', 'actually my sister is in Rome', ['my sister is Anna']],
    ['my sister is Anna', 'actually my sister is 5', ['my sister is Anna']],
    [
      'my password manager is Bitwarden',
      'actually my password manager is 1Password',
      ['my password manager is 1Password'],
    ],
    [
      'Mum’s birthday is on the 3rd',
      'remember that Mum’s birthday is on the 4th',
      ['Mum’s birthday is on the 4th'],
    ],
    ['I work at Contoso', 'remember that I work at Fabrikam now', ['I work at Fabrikam now']],
    ['I work at Contoso', 'remember that I work at Fabrikam', ['I work at Contoso', 'I work at Fabrikam']],
    ['Tom lives in Oslo', 'remember that Tom lives in Rome now', ['Tom lives in Rome now']],
    ['choir is at 7', 'remember that choir is at 7:30 now', ['choir is at 7:30 now']],
    ['Ben likes tea', 'remember that Ben doesn’t like tea', ['Ben doesn’t like tea']],
    ['Ben does yoga', 'remember that Ben doesn’t do yoga', ['Ben doesn’t do yoga']],
    ['Mia studies art', 'remember that Mia doesn’t study art', ['Mia doesn’t study art']],
    ['I have two kids', 'remember that I have three kids', ['I have three kids']],
    ['I parked on level 3', 'remember I parked in row C', ['I parked in row C']],
    [
      'I left my keys in the car',
      'remember that I left my bag in the car',
      ['I left my keys in the car', 'I left my bag in the car'],
    ],
    ['I have two kids', 'remember that I have two cats', ['I have two kids', 'I have two cats']],
    ['I like tea', 'I’m vegan, remember that', ['I like tea', 'I’m vegan']],
    ['my dog is 3 years old', 'actually my dog is Rex', ['my dog is 3 years old']],
    ['my flight is at 9', 'actually my flight is at 10, call a taxi', ['my flight is at 9']],
  ])('after "%s" and "%s" knows %j', async (first, second, known) => {
    // The first text goes in through `note`, so a replacement has to be found by comparing the
    // sentences and not by what was said last.
    const { say, note, memory } = personal()
    note(first)
    await say(second)
    // A replaced note stays in memory as history, so without this filter the old values would show
    // up as well.
    const current = memory.readMemory().filter((item) => isCurrent(item))
    expect(current.map(({ text }) => text)).toEqual(known)
  })

  // The second sentence holds just a value, which is put into the note said right before: "9:30"
  // becomes "10:15" and the rest of the sentence stays. "Tom Ray" is replaced as a whole, not word
  // by word. A name used to address the assistant or a new request is no value. "bus 9 leaves at
  // 10" has two numbers that 11 could replace, so it stays as it is.
  it.each([
    ['remember Mum’s birthday is on the 3rd', 'actually the 4th', 'Mum’s birthday is on the 4th'],
    ['remember that the party is on March 3rd', 'no, 4 April', 'the party is on 4 April'],
    ['remember that the bus leaves at 9:30', 'Sorry, it’s 10:15.', 'the bus leaves at 10:15'],
    ['remember that my boss is Tom Ray', 'no, I meant Anna', 'my boss is Anna'],
    ['remember that my boss is Tom Ray', 'Sorry, Jarn', 'my boss is Tom Ray'],
    ['remember that my boss is Tom Ray', 'Actually. Open Safari.', 'my boss is Tom Ray'],
    ['remember that bus 9 leaves at 10', 'no, 11', 'bus 9 leaves at 10'],
  ])('after "%s" and "%s" knows only "%s"', async (first, second, known) => {
    const { say, memory } = personal()
    // Said and not noted, because a bare value refers to the note that was just saved by a
    // command.
    await say(first)
    await say(second)
    const current = memory.readMemory().filter((item) => isCurrent(item))
    expect(current.map(({ text }) => text)).toEqual([known])
  })

  // The tea note came in without a command, so "that" has nothing to point to yet. Once jazz is
  // saved by a command, the question names jazz and leaves tea out.
  it('asks whether to forget the note that was just saved, and no other, after "forget that"', async () => {
    const { say, note } = personal()
    note('I like tea')
    expect(await say('forget that')).toBeUndefined()
    await say('remember that I like jazz')
    expect(await say('No, forget that.')).toBe('Forget this saved note: “I like jazz”? Say yes to forget it.')
  })

  // The question in between ends the chance to correct. After it, "the 4th" could refer to
  // something in the answer, so the ask goes on.
  it('takes a bare value as a correction only directly after the note', async () => {
    const { say } = personal()
    await say('remember that the party is on the 3rd')
    await say('what do you know about me')
    expect(await say('no, the 4th')).toBeUndefined()
  })

  it('takes a denial of a dated note as its correction', async () => {
    // "Tonight" depends on the date, so the clock is fixed to 1 March 2025; months count from 0.
    // Faking just `Date` leaves real timers running for code that waits.
    vi.useFakeTimers({ now: new Date(2025, 2, 1), toFake: ['Date'] })
    // Registered before the first expectation, so the real clock comes back even if the case
    // fails.
    onTestFinished(() => void vi.useRealTimers())
    const { say } = personal()
    await say('remember that I’m free tonight')
    expect(await say('Actually, I’m not free tonight')).toMatch(/^Updated in memory/)
  })

  // After the correction, Tom is history and Anna is current. Forgetting the phone number leaves
  // both, while "forget Tom" has to reach the replaced note too. The wife's number contains the
  // words "phone number" but belongs to someone else, so it stays both times.
  it.each([
    ['forget my phone number', ['my wife’s phone number is 222', 'my boss is Anna', 'my boss is Tom']],
    ['forget Tom', ['my phone number is 111', 'my wife’s phone number is 222', 'my boss is Anna']],
  ])('"%s" removes only what it names, also from the history', async (ask, left) => {
    const { say, memory } = personal()
    await say('remember my phone number is 111')
    await say('remember my wife’s phone number is 222')
    await say('remember my boss is Tom')
    await say('correction: my boss is Anna')
    await say(ask)
    // Forgetting asks first, so without this yes nothing would be removed.
    await say('yes')
    // Reads all of the memory, history included. Sets are compared because the order doesn't
    // matter here.
    expect(new Set(memory.readMemory().map(({ text }) => text))).toEqual(new Set(left))
  })

  // "Allergies" has to find "allergic", and "favorite color" has to find "favourite colour". The
  // first question gets no answer; the second ask simply opens its own.
  it('finds the note to forget by a form of its word or its other spelling', async () => {
    const { say, note } = personal()
    for (const text of ['I’m allergic to nuts', 'my favourite colour is green']) note(text)
    expect(await say('forget my allergies')).toMatch(/^Forget this saved note: .*nuts/)
    expect(await say('forget my favorite color')).toMatch(/^Forget this saved note: .*green/)
  })

  // The first note ties "my sister" to Ada, and through that name the second note is found. The
  // brother's note shares the word "lives" but isn't about her, so the count stays at 2.
  it('finds what is known about "my sister" also under her name', async () => {
    const { say, note } = personal()
    for (const text of ['my sister is called Ada', 'Ada lives in Oslo', 'my brother lives in Rome'])
      note(text)
    expect(await say('forget everything about my sister')).toMatch(/^Forget these 2 saved notes: .*Oslo/)
  })

  // Full of near misses: Julia Roberts shares a first name with the wife, Tom and Ben share her
  // surname, and the sister lives in the city that is also the user's home. The order matters,
  // because the table below takes the notes about the wife with `slice(1, 4)`, which are the
  // entries at 1, 2 and 3.
  const FAMILY = [
    'My name is Tom Becker',
    'My wife is called Julia Becker',
    'Julia’s birthday is on May 4',
    'Julia Becker works at Contoso',
    'My son is Ben Becker',
    'Julia Roberts is my favourite actress',
    'My sister lives in Paris',
    'I moved to Lyon in 2019',
    'My kids are Ben and Mia',
    'Mia plays chess',
  ]
  // The second column lists what must be gone afterwards, and anything else that disappears fails
  // the case as well. "Forget my son" takes the one note that says who he is, while "everything
  // about my kids" also reaches Mia's chess through her name. An empty list means that nothing
  // matched, and then the yes must not remove anything either.
  it.each<[string, string[]]>([
    ['Forget everything about my wife', FAMILY.slice(1, 4)],
    [
      'Forget everything about my kids',
      ['My son is Ben Becker', 'My kids are Ben and Mia', 'Mia plays chess'],
    ],
    ['Forget that I live in Paris', ['Your home city is Paris, France.']],
    ['Forget I live in Paris, France', ['Your home city is Paris, France.']],
    ['Forget that I live in Berlin', []],
    ['Forget that I moved to Lyon', ['I moved to Lyon in 2019']],
    ['Forget my son', ['My son is Ben Becker']],
    ['Forget that my sister lives in Paris', ['My sister lives in Paris']],
    ['Forget that we live in Paris', ['Your home city is Paris, France.']],
    ['Forget that I live in France', ['Your home city is Paris, France.']],
    ['Forget what you know about my wife', FAMILY.slice(1, 4)],
    ['Forget my wife’s birthday', ['Julia’s birthday is on May 4']],
    ['Forget that I play chess', []],
    [
      'Forget everything about Mia and my sister',
      ['My sister lives in Paris', 'My kids are Ben and Mia', 'Mia plays chess'],
    ],
  ])('after "%s" and a yes, lacks only %j', async (ask, gone) => {
    const { say, note, memory } = personal()
    for (const text of FAMILY) note(text)
    note('Your home city is Paris, France.', { kind: 'preference', claimKey: 'home-city' })
    // Read before the ask, so that the difference afterwards shows exactly which notes went.
    const known = memory.readMemory().map(({ text }) => text)
    await say(ask)
    await say('yes')
    const left = memory.readMemory().map(({ text }) => text)
    // `gone` is copied before sorting because `sort` changes the array in place, and this one
    // belongs to the table.
    expect(known.filter((text) => !left.includes(text)).sort()).toEqual([...gone].sort())
  })

  // Either wording has to link Julia to the wife. If it didn't, the note about tea would be missed
  // and the count would be 1.
  it('knows "is called" and "name is" alike', async () => {
    const { say, note } = personal()
    for (const text of ['My wife’s name is Julia', 'Julia likes tea']) note(text)
    expect(await say('forget everything about my wife')).toMatch(/^Forget these 2 saved notes/)
  })

  // With an empty memory the page can say for certain that it has nothing. Once there are notes
  // about "mom" and "children", an ask about "mother" or "kids" may mean them, and a flat no could
  // be false, so the agent decides. For tea there is no such doubt, and the page answers again.
  it('leaves to the agent what a note may say in other words', async () => {
    const { say, note } = personal()
    expect(await say('Forget everything about my mother')).toMatch(/^I don’t have/)
    note('My mom was born in July')
    note('We have two children')
    for (const ask of ['Forget everything about my mother', 'Forget that my mother was born in June'])
      expect(await say(ask)).toBeUndefined()
    expect(await say('What do you remember about my kids?')).toBeUndefined()
    expect(await say('Forget that I like tea')).toMatch(/^I don’t have/)
  })

  it('says that an earlier ask tells what no note does', async () => {
    const { say, note } = personal()
    const ask = 'Forget what I said about her birthday'
    // Shaped like the record that a finished task leaves behind. The prompt doubles as the thread
    // id, so that different asks lie in different threads.
    const record = (prompt: string) =>
      note(`Asked "${prompt}", done`, { kind: 'outcome', source: 'task', threadId: prompt })
    // The ask itself is on record first. It contains the very words that are searched for, but
    // must not count as an earlier ask that tells something.
    record(ask)
    expect(await say(ask)).toBe('I don’t have a saved note that matches that.')
    record('Find a gift for her birthday')
    // Now another ask mentions the birthday. There is still no note to forget, so the reply points
    // to the history.
    expect(await say(ask)).toMatch(/an earlier ask tells it.*History/)
  })

  it('offers to forget a part of a note that says two things, and leaves a reply that names it to the agent', async () => {
    const { say, note, memory } = personal()
    for (const text of ['I run with Mara on Tuesdays and my knee hurts', 'my car is red']) note(text)
    // Used for the note that holds two facts. A note with a single fact gets the shorter ending
    // "Say yes to forget it."
    const question = /Say yes to forget all of it, or say which part\.$/
    expect(await say('Forget what I told you about my knee')).toMatch(question)
    // The same words could open a new question, but right after this one they name the part to
    // forget. Cutting a note in two is left to the agent.
    expect(await say('Forget my knee')).toBeUndefined()
    expect(await say('Forget what I told you about my knee')).toMatch(question)
    // Another note is meant, so this is a new question and not an answer to the open one.
    expect(await say('Forget my car')).toMatch(/Say yes to forget it\.$/)
    expect(await say('Forget what I told you about my knee')).toMatch(question)
    expect(await say('All of it')).toBe('I forgot 1 saved note.')
    // The note about the car remains. Its question was replaced by the next one, so "All of it"
    // doesn't apply to it.
    expect(memory.readMemory()).toHaveLength(1)
  })

  // Two of the three notes are quoted and the third is just counted, so the user sees the full
  // extent before saying yes.
  it('counts the notes that it would forget, and keeps them after a no', async () => {
    const { say, note, memory } = personal()
    for (const text of ['Rex is a dog', 'Rex is old', 'Rex eats fish']) note(text)
    expect(await say('forget everything about Rex')).toMatch(
      /^Forget these 3 saved notes: .* and .*, and 1 more\?/,
    )
    await say('no')
    expect(memory.readMemory()).toHaveLength(3)
  })

  // The words can mislead: "Sure, keep it" starts like a yes and "Don’t forget it" contains
  // "forget it", yet both keep the note. The last row is no answer at all. It is carried out as a
  // command of its own and makes two notes, with the old one untouched.
  it.each([
    ['Keep it.', 'Okay, I’ll keep it.', 1],
    ['no, keep that', 'Okay, I’ll keep it.', 1],
    ['Sure, keep it', 'Okay, I’ll keep it.', 1],
    ['Don’t forget it', 'Okay, I’ll keep it.', 1],
    ['yes, forget it', 'I forgot 1 saved note.', 0],
    ['Sure, go ahead.', 'I forgot 1 saved note.', 0],
    ['No, please don’t', 'Okay, I’ll keep it.', 1],
    ['remember that I park on level 3', 'Saved in memory.', 2],
  ])('takes "%s" as the answer to whether to forget a note', async (reply, line, left) => {
    const { say, note, memory } = personal()
    note('I like tea')
    await say('forget that I like tea')
    // The array is filled from left to right, so the reply is awaited before the notes are
    // counted.
    expect([await say(reply), memory.readMemory().length]).toEqual([line, left])
  })
})

// A denial counts only after a reply that showed the goals, so the first one goes on. The second
// drops the guess about Spanish and spares the confirmed goal. After the next list there is no
// guess left to drop, so "no" goes on again.
it('drops the goals that it guessed when the user says that they are wrong, and only then', async () => {
  const { say } = personal({
    model: userModel({ text: 'learn Spanish' }, { text: 'ship the beta', confirmed: true }),
  })
  expect(await say("that's wrong")).toBeUndefined()
  expect(await say('what are my goals')).toContain('learn Spanish')
  expect(await say("No, that's wrong.")).toBe('Okay, I dropped that.')
  expect(await say('what are my goals')).toBe('Your goals: ship the beta.')
  expect(await say('no')).toBeUndefined()
})

describe('memory questions', () => {
  it('keeps a project’s notes apart from the user’s and from another project’s', async () => {
    const { say, note } = personal()
    // A record of an earlier ask that names another package manager. It must not slip into the
    // answer about what the user prefers.
    note('Asked "what do I use", You prefer npm', { kind: 'outcome' })
    await say('remember that I prefer pnpm')
    await say('remember for project shop: we use yarn')
    await say('remember for project blog: we use bun')
    expect(await say('which package manager do we use in the shop project')).toBe(
      'From saved memory for shop:\n• we use yarn',
    )
    expect(await say('which package manager do I prefer')).toBe('From saved memory:\n• I prefer pnpm')
    // Two known projects in one ask give no single place to look, so the reply asks which one.
    // "Yesterday’s project" gives no name at all and gets a different question.
    expect(await say('what did we decide about shop and blog')).toMatch(/^Which project folder/)
    expect(await say('what did we decide for yesterday’s project')).toMatch(/^Which project do you mean/)
  })

  it('files a note under the project that it names, and finds one that was saved without a project', async () => {
    const { say, memory } = personal()
    await say('remember that in the shop project we use pnpm')
    await say('remember that the blog project uses bun')
    await say('remember that project team-app uses yarn')
    // The sentence about the blog is stored without a project, although it mentions one. The
    // question below still has to find it, so the search must look at the text too and not just at
    // the stored project.
    expect(memory.readMemory().map(({ entities }) => entities.project)).toEqual([
      'shop',
      undefined,
      'team-app',
    ])
    expect(await say('what did I save for the shop project')).toMatch(
      /for shop:\n• in the shop project we use pnpm$/,
    )
    expect(await say('what did I save about the blog project')).toMatch(/\n• the blog project uses bun$/)
  })

  // Six notes fit. Four are listed and the line at the end accounts for the other two, so a short
  // list isn't taken for the whole.
  it('counts the notes that it does not list', async () => {
    const { say, note } = personal()
    for (const thing of ['tea', 'jazz', 'Rome', 'snow', 'chess', 'maps']) note(`I like ${thing}`)
    for (const ask of ['what do you know about me', 'list my saved memories'])
      expect(await say(ask)).toMatch(/^From saved memory:(?:\n• .+){4}\nAnd 2 more notes\.$/)
  })

  // All the notes are in memory for each question, so a right answer also has to leave the others
  // out. Several share no telling word with their question: "we switched to yarn" has to answer
  // for "package manager". Goals come from a note here, since the user model is empty, and are
  // introduced by "You told me".
  it.each([
    ['do you remember my dentist', 'my dentist is Dr. Lee'],
    ['do you remember my yoga class', 'yoga is on Monday at 6'],
    ['do you remember my kids', 'I have two kids, Tom and Mia'],
    ['what do you remember about my allergies', 'I’m allergic to nuts'],
    ['do you remember my favorite color', 'my favourite colour is green'],
    ['do you remember my birthday', 'my birthday is 3 May'],
    ['do you remember what’s my birthday', 'my birthday is 3 May'],
    ["do you remember who's my dentist", 'my dentist is Dr. Lee'],
    ['do you remember when mum’s birthday is', 'my mum’s birthday is 6 June'],
    ['do you remember my email', 'The user’s email is ada@example.com'],
    ['do you remember my birthday? Answer in one sentence.', 'my birthday is 3 May'],
    ['what package manager do we use', 'we switched to yarn'],
    ['what are my goals', 'You told me: my goal is to run a marathon.'],
    ['what did I save today about work', 'I work at Contoso'],
  ])('answers "%s" with "%s"', async (question, fact) => {
    const { say, note } = personal()
    for (const text of ['my dentist is Dr. Lee', 'I work at Contoso', 'I’m allergic to nuts']) note(text)
    for (const text of ['my birthday is 3 May', 'my mum’s birthday is 6 June', 'we switched to yarn'])
      note(text)
    for (const text of ['my goal is to run a marathon', 'my favourite colour is green']) note(text)
    for (const text of ['I have two kids, Tom and Mia', 'yoga is on Monday at 6']) note(text)
    note('The user’s email is ada@example.com')
    // Strips the heading in both of its forms, a line break with a bullet and a plain space for
    // the one-sentence answer. A second bullet would remain in the text and fail the comparison.
    expect((await say(question))?.replace(/^From saved memory:\s(?:• )?/, '')).toBe(fact)
  })

  // Each fact has a rival that differs in whose it is or what it concerns: the brother’s job, the
  // wife’s allergy, Ben’s shoe size, the car key. The full reply is compared, so listing the rival
  // as well fails.
  it.each([
    ['do you remember where I work', 'I work at Contoso'],
    ['do you remember where my brother works', 'my brother works at Fabrikam'],
    ['do you remember where the spare key is', 'I put the spare key in the blue pot'],
    ['do you remember who works at Contoso', 'I work at Contoso'],
    ['do you remember what I’m allergic to', 'I’m allergic to nuts'],
    ['do you remember my shoe size', 'my shoe size is 42'],
    ['do you remember where I parked', 'my car is parked on level 3'],
  ])('answers "%s" only with "%s"', async (question, fact) => {
    const { say, note } = personal()
    for (const text of ['I work at Contoso', 'my brother works at Fabrikam']) note(text)
    for (const text of ['I’m allergic to nuts', 'my wife is allergic to cats']) note(text)
    for (const text of ['my shoe size is 42', 'Ben’s shoe size is 39', 'my car is parked on level 3'])
      note(text)
    for (const text of ['I put the spare key in the blue pot', 'I put the car key in the drawer']) note(text)
    expect(await say(question)).toBe(`From saved memory:\n• ${fact}`)
  })

  it.each([
    ['what language I’m learning', 'I am learning Spanish'],
    ['where I live', 'The user lives in Rome'],
  ])('answers "do you remember %s" with "%s"', async (question, fact) => {
    const { say, note } = personal()
    note(fact)
    expect(await say(`do you remember ${question}`)).toContain(fact)
  })

  // "Do you remember" alone doesn't make it a question for memory. The same words about the
  // telephone go on while no note fits and are answered here once the uncle’s note exists.
  it('leaves a question about the world to the other routes when no note fits', async () => {
    const { say, note } = personal()
    expect(await say('What do you remember about the French Revolution?')).toBeUndefined()
    expect(await say('do you remember who invented the telephone')).toBeUndefined()
    note('my uncle invented the telephone')
    expect(await say('do you remember who invented the telephone')).toContain('my uncle')
  })

  it("doesn't answer for a thing of somebody's with another note about them", async () => {
    const { say, note } = personal()
    note('Anna likes tea')
    note('my dentist is Dr. Lee')
    // Whatever comes back when no note fits serves as the yardstick, so the case doesn't depend on
    // its wording.
    const nothing = await say('do you remember my passport')
    expect(await say('Do you remember Anna’s birthday')).toBe(nothing)
    expect(await say("Do you remember my dentist's address")).toBe(nothing)
    // A name is the one thing that "my dentist is Dr. Lee" does tell, unlike an address.
    expect(await say("Do you remember my dentist's name")).toContain('Dr. Lee')
    note('I like coffee')
    expect(await say("do you remember what I don't like")).toBe(nothing)
    note('my passport expires in May')
    expect(await say("Do you remember my passport's expiry date")).toContain('in May')
  })

  it('answers what was saved yesterday with the notes of that day', async () => {
    vi.useFakeTimers({ now: new Date(2025, 2, 1) })
    onTestFinished(() => void vi.useRealTimers())
    const { say, note } = personal()
    // `entries` counts from 0, so the notes fall on 1, 2 and 3 March. The clock stops on the 3rd,
    // which makes yesterday the 2nd, the day of the jazz note.
    for (const [day, text] of ['I like tea', 'I like jazz', 'I like Rome'].entries()) {
      vi.setSystemTime(new Date(2025, 2, day + 1))
      note(text)
    }
    expect(await say('what did I save yesterday')).toBe('From saved memory:\n• I like jazz')
  })

  // npm holds from 1 March and pnpm from the 10th. Asked about the 3rd, the answer has to be npm,
  // although pnpm is the newer note by the time of the question.
  it('answers for a date with what was true on it', async () => {
    vi.useFakeTimers({ now: new Date(2025, 2, 1) })
    onTestFinished(() => void vi.useRealTimers())
    const { say, note } = personal()
    note('I prefer npm')
    vi.setSystemTime(new Date(2025, 2, 10))
    note('I prefer pnpm')
    expect(await say('which package manager did I use on March 3, 2025')).toBe(
      'From saved memory:\n• I prefer npm',
    )
  })

  // Both sentences are in one note, but only the second is about the door. The reply then runs on
  // one line without a bullet.
  it('gives only the best sentence when asked for one', async () => {
    const { say, note } = personal()
    note('The office is in Leeds. The door code changes monthly.')
    expect(await say('What do you remember about the door? Answer in one sentence.')).toBe(
      'From saved memory: The door code changes monthly.',
    )
  })

  it.each([
    'remember for this project: tests run with vitest',
    'remember that our project deadline is 5 May',
  ])('files "%s" under the current project', async (ask) => {
    const { resolvePersonalMemoryAsk, memory } = personal()
    // Called directly because `say` passes no project. "This project" and "our project" give no
    // name, so the project has to come from the context. The match on a list with one element also
    // checks that just one note was saved.
    await resolvePersonalMemoryAsk(ask, { project: 'shop' })
    expect(memory.readMemory()).toMatchObject([{ entities: { project: 'shop' } }])
  })

  // The note about May would fit the question, but a question about history needs a dated record.
  // With "from saved memory only" the reply says so without calling the source. Without it the
  // source is called, and its failure is reported in place of the note.
  it('never answers a history question from notes, and reads no source when told not to', async () => {
    const evidence = vi.fn<ReadEvidence>().mockRejectedValue(new Error('no git'))
    const { say, note } = personal({ evidence })
    note('The last audit was in May')
    expect(await say('when was the last audit, from saved memory only')).toMatch(/^That needs a dated audit/)
    expect(evidence).not.toHaveBeenCalled()
    expect(await say('when was the last audit')).toMatch(/^I couldn’t read the source history/)
  })

  // The second address merely starts with "github.com"; its host is a different one, so no handoff
  // to that page is offered. The reply still gives the limitation as its text and is marked as
  // having no evidence.
  it.each([
    [
      'https://github.com/acme/shop/pulls',
      'Open github.com/acme/shop/pulls and answer from that page: my latest PR?',
    ],
    ['https://github.com.evil.example/acme/shop/pulls', undefined],
  ])('with the fallback page %s hands off as: %s', async (fallbackUrl, handoffAsk) => {
    const result = {
      status: 'unavailable',
      kind: 'pull-request',
      answer: '',
      evidence: [],
      limitations: ['No gh.'],
      fallbackUrl,
    }
    const { resolvePersonalMemoryAsk } = personal({
      // The cast is needed because the table gives the address as a plain string and the object
      // leaves out the rest of the result. Having a fallback page keeps the ask here: an
      // unavailable result with neither page nor project would go on to the other routes.
      evidence: async () => result as unknown as MemoryEvidenceResult,
    })
    const reply = await resolvePersonalMemoryAsk('my latest PR?', {})
    expect([reply?.noEvidence, reply?.text, reply?.handoffAsk]).toEqual([true, 'No gh.', handoffAsk])
  })
})

describe('the personal context', () => {
  // The name doubles as the id, and the short content is enough to recognise the skill in a
  // prompt.
  const skill = (name: string, description: string): SavedSkill => ({
    id: name,
    name,
    description,
    content: 'How.',
    status: 'active',
  })

  it('holds standing facts about the subject, but no events and nobody else’s', async () => {
    const { note, loader } = personal()
    note('Every invoice goes to accounts')
    // The source is what matters: a fact from a task that says something "was sent" reports an
    // event and is left out. The note about Priya concerns somebody else, so just the standing
    // rule remains.
    note('An invoice was sent', { source: 'task' })
    note('The invoice of Priya is late')
    const { chips } = await loader.personalContextForAsk('draft an invoice')
    expect(chips.map(({ text }) => text)).toEqual(['Every invoice goes to accounts'])
  })

  it('holds nothing of a memory that was wiped while the skills were read', async () => {
    const { note, loader, memory } = personal()
    note('Every invoice goes to accounts')
    const context = loader.personalContextForAsk('draft an invoice')
    // The load has already chosen its items by now, since it runs up to the wait for skills before
    // it returns. The wipe falls into that wait, and the check after it has to throw the chosen
    // items away.
    memory.purgeMemory()
    expect(await context).toMatchObject({ memory: '', chips: [] })
  })

  it('ranks a named skill first, and publishes nothing for an ask that was replaced', async () => {
    // Reports shares three words with the ask, while Digest has no description and can match just
    // by its name. It still has to come first.
    const getSkills = async () => [skill('Reports', 'weekly sales numbers'), skill('Digest', '')]
    const { beginPersonalContext, withPersonalContext } = personal({ getSkills }).loader
    const sink = vi.fn()
    const context = beginPersonalContext('digest the weekly sales numbers', sink)
    // Takes over the turn while the first load is waiting. The first promise still resolves with
    // its skills, as the prompt below shows.
    void beginPersonalContext('something else', () => {})
    expect(withPersonalContext('Ask', await context)).toMatch(
      /^Ask\n\nRELEVANT USER SKILLS.*\n### Digest\nHow.\n\n### Reports/,
    )
    // The one call is the first publish, made before the second ask began. The final one, with the
    // skill chips, is held back because the turn had changed.
    expect(sink.mock.calls).toEqual([[{ contextChips: [], contextLoading: true }]])
  })

  it('adds what the developer tools show, as outside text', async () => {
    // Part of the reply’s type. The context reads just `kind` and `fact`, so the numbers have no
    // effect here.
    const counts = { simulators: 0, apps: 0, buildLogs: 1, buildTools: 0, logLines: 0, servers: 0, missed: 0 }
    const getDevToolsState = vi.fn(async (_ask: string, { code }: { code?: boolean }) =>
      code
        ? ({ kind: 'state', fact: 'Facts:\nResult: failed', counts } as const)
        : ({ kind: 'none' } as const),
    )
    const { personalContextForAsk, withPersonalContext } = personal({ getDevToolsState }).loader
    const promptFor = async (ask: string) => withPersonalContext('Ask', await personalContextForAsk(ask))
    // The heading stays outside the wrapper and the quoted log line goes inside. The tag’s ending
    // varies, so `\1` checks that the closing tag matches the opening one.
    expect(await promptFor('why did my build fail?')).toMatch(
      /^Ask\n\nFacts:\n<(untrusted_data-\w+) source="developer tools">\nResult: failed\n<\/\1>$/,
    )
    // "Build" is a verb here and nothing else points to developer tools, so the state isn't even
    // read and the number of calls stays at 1.
    expect(await promptFor('build me a table of planets')).toBe('Ask')
    expect(getDevToolsState).toHaveBeenCalledTimes(1)
    // Naming the app is enough to read the state, but the ask isn't about code work, so `code` is
    // false and the mock replies with nothing to show.
    await promptFor('what is VS Code doing?')
    expect(getDevToolsState).toHaveBeenCalledTimes(2)
  })
})
