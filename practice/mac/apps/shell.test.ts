import { beforeEach, expect, test } from 'vitest'
import { binFolder, FileTree, homeFolder } from './file-tree.ts'
import { createShell } from './shell.ts'

let files: FileTree
let opened: string[]
let shell: ReturnType<typeof createShell>

beforeEach(() => {
  files = new FileTree({})
  opened = []
  shell = createShell({ files, open: (what) => opened.push(what) })
  for (const line of ['mkdir Letters', 'echo "Dear all" > Letters/Hello.txt']) shell.run(line)
})

test.each([
  [['cd Letters', 'pwd'], `${homeFolder}/Letters\n`],
  [['ls'], 'Letters\n'],
  [['ls -a'], '.Trash\nLetters\n'],
  [['cat Letters/Hello.txt'], 'Dear all\n'],
  [['echo again >> Letters/Hello.txt', 'cat Letters/Hello.txt'], 'Dear all\nagain\n'],
  [['mv Letters/Hello.txt "My plan.txt"', 'cat My\\ plan.txt'], 'Dear all\n'],
  [['cp Letters/Hello.txt Letters/Copy.txt', 'ls Letters'], 'Copy.txt\nHello.txt\n'],
  [['cd Letters', 'mv Hello.txt ..', 'ls ~'], 'Hello.txt\nLetters\n'],
  [['rm Letters'], 'rm: Is a directory\n'],
  [['rm -r Letters', 'ls'], ''],
  [['rm -rf ~'], 'rm: Operation not permitted\n'],
  [['mv Letters Letters/Within'], 'mv: Invalid argument\n'],
  [['cat Nowhere'], 'cat: No such file or directory\n'],
  [['cd Letters/Hello.txt'], 'cd: Not a directory\n'],
  [['constructor'], 'command not found: constructor\n'],
])('%j prints %j', (lines, printed) => {
  expect(lines.map((line) => shell.run(line)).at(-1)).toBe(printed)
})

test('a copy doesn’t change with what it was made of', () => {
  shell.run('cp Letters/Hello.txt Copy.txt')
  shell.run('echo new > Letters/Hello.txt')
  expect(shell.run('cat Copy.txt')).toBe('Dear all\n')
})

test('open hands over addresses and paths, and nothing that isn’t there', () => {
  for (const line of ['open jarn://open', 'open Letters', 'open Nowhere']) shell.run(line)
  expect(opened).toEqual(['jarn://open', `${homeFolder}/Letters`])
})

test('the bin keeps things of one name apart and puts them back without replacing anything', () => {
  const hello = `${homeFolder}/Letters/Hello.txt`
  files.moveToBin(hello)
  files.write(hello, 'second')
  files.moveToBin(hello)
  files.write(hello, 'third')
  expect([...files.folder(binFolder).entries.keys()]).toEqual(['Hello.txt', 'Hello 2.txt'])
  expect(files.putBack(`${binFolder}/Hello.txt`)).toBe(`${homeFolder}/Letters/Hello 2.txt`)
  expect(files.read(`${homeFolder}/Letters/Hello 2.txt`)).toBe('Dear all\n')
  expect(files.read(hello)).toBe('third')
})
