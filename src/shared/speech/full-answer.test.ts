import { expect, test } from 'vitest'
import { spokenFullAnswer } from './full-answer.ts'

test.each([
  ['```\nls\n```', ''],
  ['Hello {{name}}', ''],
  [
    '| City | Temp | Sky |\n|---|---|---|\n| **Oslo** | 3 | grey. |\n| Rome | 18 | clear |',
    'Oslo: 3, grey. Rome: 18, clear.',
  ],
  ['| Item |\n|---|\n| Milk |\n| Bread |', 'Milk. Bread.'],
  ['| What | Where |\n|---|---|\n| Standup | https://a.example/x |', 'Standup.'],
  ['| What | Where |\n|---|---|\n| Standup | [Room 4](https://a.example/x) |', 'Standup: Room 4.'],
  ['The link: https://a.example/x is dead.', 'The link: a.example is dead.'],
  ['Open **Settings** → **General**. Done! 👍🏽 🎉', 'Open Settings, General. Done!'],
  ['Ana replied 👍', 'Ana replied 👍.'],
  ['**Here they are:**\n\n- First\n- Second', 'First. Second.'],
  ['Do this:\n- Open it:\n  - Click [ok]\n- [x] Save it', 'Open it. Click [ok]. Save it.'],
  [
    'The letter says that the rent will go up by\nten percent in May.',
    'The letter says that the rent will go up by ten percent in May.',
  ],
  ['Sure! Here are your meetings:\n- Standup\n- Review', 'Sure! Standup. Review.'],
  [`The files:\n${'- a b.txt\n'.repeat(13)}`, 'a b.txt. a b.txt. a b.txt. And 10 more.'],
  ['1. Open Notes.\n   It is in the Dock.\n2. Click New.', 'Open Notes. It is in the Dock. Click New.'],
  ['Here is your link:\nhttps://a.example/x', 'Here is your link.'],
  ['It is Canberra. Source: https://a.example/x\nMore: <https://b.example>', 'It is Canberra.'],
  ['It is **Canberra**.[1]\n\nSource: https://a.example/x', 'It is Canberra.'],
  ['It rains (Source: [Weather](https://a.example/x)).', 'It rains.'],
  ['It rains ([Weather](https://a.example/x), [b.example](https://b.example)).', 'It rains.'],
  ['I opened https://a.example for you', 'I opened a.example for you.'],
  ['Yes, it is open. Here are the hours:\n- Monday', 'Yes, it is open.'],
  ['Your page is at https://a.example/x (https://b.example), done', 'Your page is at a.example, done.'],
  ['Done.\n- Opened Notes\n- Added milk', 'Done.'],
  [`Steps:\n${'1. Open the door\n'.repeat(9)}`, 'Open the door. '.repeat(9).trim()],
  ['Pros:\n- Cheap\n\nCons:\n- Loud', 'Cheap. Cons. Loud.'],
  ['It costs 5 euros.\nDetails:\n- Tax included', 'It costs 5 euros.'],
  ['Yes, it is free.\n\n**Pros**\n- Cheap\n\n**Cons**\n- Loud', 'Yes, it is free.'],
  ['**Pros**\n- Cheap\n\n**Cons**\n- Loud', 'Pros. Cheap. Cons. Loud.'],
  ['There are two.\n1. First\n\nMore prose.', 'There are two.'],
  ['## See [the docs](https://a.example) https://b.example', 'See the docs.'],
  ['*Yes*, 2*3 is `6`', 'Yes, 2*3 is 6.'],
  ['Run `ls | wc -l` in the folder.', 'Run ls | wc -l in the folder.'],
  ['It is open | closed today.', 'It is open | closed today.'],
])('spokenFullAnswer(%j) is %j', (text, spoken) => {
  expect(spokenFullAnswer(text)).toBe(spoken)
})

test('keeps whole sentences within the word limit, and always the first', () => {
  expect(spokenFullAnswer('One two three. Four five six. Seven eight nine. Ten.', 7)).toBe(
    'One two three. Four five six.',
  )
  expect(spokenFullAnswer('One two three. Four.', 2)).toBe('One two three.')
})
