/*
 * Tests the practice shell, and the file tree beneath it, against a real temporary folder. Each
 * test gets a fresh home that holds "Letters/Hello.txt" with the line "Dear all", and the expected
 * outputs count on exactly that. Most tests run lines and compare what the shell prints, while the
 * one about the bin calls the file tree directly.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createHomeDisk } from '../home/home-disk.ts'
import { FileTree } from './file-tree.ts'
import { createShell } from './shell.ts'

/**
 * The parent of the home folder, so that there is an outside which the tests can try to reach.
 */
let world: string
let files: FileTree
let opened: string[]
let shell: ReturnType<typeof createShell>

beforeEach(() => {
  // The system's temporary folder may itself be reached through a link, as on macOS. The real path
  // is needed for the comparison with what `pwd` prints.
  world = realpathSync(mkdtempSync(join(tmpdir(), 'practice-home-')))
  mkdirSync(join(world, 'robin', '.Trash'), { recursive: true })
  files = new FileTree(createHomeDisk(join(world, 'robin')))
  opened = []
  shell = createShell({ files, open: (what) => opened.push(what) })
  // `run` returns errors as text, so a failure here would only show in the tests that follow.
  for (const line of ['mkdir Letters', 'echo "Dear all" > Letters/Hello.txt']) shell.run(line)
})

afterEach(() => rmSync(world, { recursive: true }))

test('no path or link leads out of the home folder', () => {
  writeFileSync(join(world, 'outside.txt'), 'private')
  // The link sits within the home folder and points above it, so checking the typed path alone
  // would not be enough.
  symlinkSync(world, join(files.home, 'Link'))
  for (const line of [
    'cat ../outside.txt',
    'cat Link/outside.txt',
    'echo x > Link/new.txt',
    'mv Letters ../Moved',
  ])
    expect(shell.run(line), line).toContain('Operation not permitted')
})

test('pwd prints the folder on the disk', () => {
  shell.run('cd Letters')
  expect(shell.run('pwd')).toBe(`${join(world, 'robin', 'Letters')}\n`)
})

test.each([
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
  // Only the last line's output is compared. The lines before it prepare the state.
  expect(lines.map((line) => shell.run(line)).at(-1)).toBe(printed)
})

test('keeps a copy independent of its source', () => {
  shell.run('cp Letters/Hello.txt Copy.txt')
  shell.run('echo new > Letters/Hello.txt')
  expect(shell.run('cat Copy.txt')).toBe('Dear all\n')
})

test('passes addresses and existing paths to "open"', () => {
  for (const line of ['open jarn://open', 'open Letters', 'open Nowhere']) shell.run(line)
  // "open Nowhere" leaves no entry, since the path is looked up before it is handed over.
  expect(opened).toEqual(['jarn://open', `${files.home}/Letters`])
})

test('keeps items of the same name apart in the bin, and restores them without overwriting', () => {
  const hello = `${files.home}/Letters/Hello.txt`
  files.moveToBin(hello)
  files.disk.write(hello, 'second')
  files.moveToBin(hello)
  files.disk.write(hello, 'third')
  // The first "Hello.txt" keeps its name in the bin, and the second becomes "Hello 2.txt".
  expect(
    files.disk
      .list(files.bin)
      .map(({ name }) => name)
      .sort(),
  ).toEqual(['Hello 2.txt', 'Hello.txt'])
  // The bin's "Hello.txt" is the first one, with "Dear all". Its old place now holds "third", so
  // it comes back under a numbered name.
  expect(files.putBack(`${files.bin}/Hello.txt`)).toBe(`${files.home}/Letters/Hello 2.txt`)
  expect(files.disk.read(`${files.home}/Letters/Hello 2.txt`)).toBe('Dear all\n')
  expect(files.disk.read(hello)).toBe('third')
})
