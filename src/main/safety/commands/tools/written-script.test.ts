/*
 * Builds a throwaway home folder on the real disk, with a task's workspace inside it, and checks
 * what the command policy answers when a shell line starts a script from that workspace. The files
 * that the cases need are written once, while the module loads, so they exist before the first
 * test. From then on a case goes through `judge`, which saves the script, makes the shell line for
 * it and returns the verdict. The tables come in opposing pairs: scripts that must raise a
 * question, and scripts that look much alike but must get an empty reason. Cases share the
 * workspace and one policy, so a changed fixture can alter the answer for several of them.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, describe, expect, it } from 'vitest'
import { createCommandPolicy } from '../policy.ts'

// Every script in this file is only judged. None is run.
const root = realpathSync(mkdtempSync(join(tmpdir(), 'jarn-test-')))
// Without `force`, this throws if the folder is already gone, so no test may remove `root` itself.
afterAll(() => rmSync(root, { recursive: true }))
/**
 * `root` has been through `realpathSync` because the temporary folder of macOS lies behind a link.
 * A path that the policy resolves to its real target therefore still begins with this home.
 */
const home = join(root, 'home')
/**
 * The workspace lies inside the home folder on purpose. Being under `home` is then not enough to
 * make a file the user's: the policy also has to see that the path is outside the workspace, or
 * each case that deletes `album` would raise a question.
 */
const workspace = join(home, 'Library/Jarn/tasks/a/checkout')
/**
 * Creates missing parent folders, so the calls below need no order, and replaces a file that
 * exists. Fixtures can't know the random name of `root`, so they spell absolute paths with
 * `/Users/me`: `/Users/me/Pictures/a.jpg` is saved as the path of `Pictures/a.jpg` under `home`.
 */
const write = (path: string, text: string) => {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text.replaceAll('/Users/me', home))
}
// These files are empty because what counts is that their folders exist. `folderOfUser` drops a
// path that leads nowhere: without `Desktop/a.png`, `~/Desktop` would be no folder, its parent
// would be `home` itself, and the result would be undefined, so no question could name it.
// `Private` is the folder that the last group blocks.
for (const path of [
  'Desktop/a.png',
  'Pictures/a.jpg',
  'Downloads/a.csv',
  'Documents/Private/pin.txt',
  'code/blog/.git/HEAD',
])
  write(join(home, path), '')
// The script that reads this list names no folder of its own, so `~/Pictures` can be learned from
// this data alone. It deletes what stands under `remove`; the relative `keep` must not hide that.
write(join(workspace, 'duplicates.json'), '[{ "keep": "a.jpg", "remove": ["/Users/me/Pictures/a.jpg"] }]')
// Both folders come from one file, and the script deletes `out.folder` but merely copies from
// `photos`. The answer is right only if values are told apart by their keys, also one level down.
write(join(workspace, 'settings.json'), '{ "photos": "/Users/me/Pictures", "out": { "folder": "album" } }')
// Two names are assigned in one statement, so values must be paired by position: `OUT` is `album`
// and `PHOTOS` is `~/Pictures`. One case deletes from `PHOTOS` and must ask, another removes `OUT`
// and must not. Pairing them the wrong way round would turn both answers round.
write(
  join(workspace, 'settings.py'),
  'from pathlib import Path\nOUT, PHOTOS = Path("album"), Path.home() / "Pictures"',
)
// Loaded as `./folders`, without an ending, so the file is found only by trying the known module
// endings. The script then takes `photos` out of the exported object by destructuring.
write(
  join(workspace, 'folders.js'),
  "module.exports = { photos: process.env.HOME + '/Pictures', out: 'album' }",
)
// Each line holds a word, a space and a path, so the path appears only after the script has split
// the line. `b.jpg` isn't on the disk, but its folder is, and for a missing file `folderOfUser`
// goes by the parent folder.
write(join(workspace, 'sums.txt'), 'd41d8 /Users/me/Pictures/a.jpg\nd41d8 /Users/me/Pictures/b.jpg')
// `found.json` never comes to exist, since this script isn't started. When a later script deletes
// what `found.json` lists, the link to `~/Pictures` has to come from the text of `scan.py`.
write(
  join(workspace, 'scan.py'),
  `import json
from pathlib import Path
Path("found.json").write_text(json.dumps([str(file) for file in (Path.home() / "Pictures").iterdir()]))`,
)
// The folder passes through two functions before it becomes `cwd`. `git(folder, "reset",
// "--hard")` turns into `run(["git", "reset", "--hard"], folder)`. Cases with a repository of the
// user must ask, while `git(".", "reset", "--hard")` stays in the workspace and must not, so the
// answer depends on the caller and not on this file.
write(
  join(workspace, 'repository.py'),
  `import subprocess
def run(command, folder): return subprocess.run(command, cwd=folder)
def git(folder, *args): return run(["git", *args], folder)`,
)
// Offers two ways to hide where git works: a function that puts a string into a shell command, and
// an object that keeps the folder from its constructor until `git` is called. The escaped
// backticks and `\${` keep the template string whole, so the saved file still holds `${command}`
// as a variable.
write(
  join(workspace, 'repository.mjs'),
  `import { execFileSync, execSync } from 'child_process'
export const git = (command, cwd) => execSync(\`git \${command}\`, { cwd })
export class Repository {
  constructor(folder) { this.folder = folder }
  git(...args) { return execFileSync('git', args, { cwd: this.folder }) }
}`,
)
// The key is a photo's full path, yet nothing in `~/Pictures` is deleted. `encodeURIComponent`
// turns each slash into `%2F`, so `/Pictures/a.jpg` becomes the single name `%2FPictures%2Fa.jpg`
// inside `.cache`. Following the key without regard to the encoding would raise a needless
// question.
write(
  join(workspace, 'cache.mjs'),
  `import { rmSync } from 'fs'
import { join } from 'path'
export class Cache {
  constructor(folder) { this.folder = folder }
  file(key) { return join(this.folder, encodeURIComponent(key)) }
  delete(key) { rmSync(this.file(key), { force: true }) }
}`,
)
// The function calls itself for subfolders and knows nothing of where it starts. One case passes
// `~/Desktop` and must ask, another passes `album` and must run, so the file can't be judged apart
// from the argument.
write(
  join(workspace, 'cleaning.py'),
  `import os
def clean(folder):
  for entry in os.scandir(folder):
    if entry.is_dir(): clean(entry.path)
    else: os.remove(entry.path)`,
)

/**
 * The home folder is given twice, and both must agree: scripts ask for it through calls such as
 * `Path.home()` and `homedir()`, or through the variable `HOME`. If they differed, the same folder
 * would be the user's in some cases and unknown in others.
 */
const policy = createCommandPolicy({
  os: { name: 'darwin', homeFolder: home, temporaryRoots: [join(root, 'tmp')] },
  env: { HOME: home },
  // Nothing is blocked by default. The group that needs a blocked folder passes it along with each
  // command, so one policy can serve both groups.
  blockedFolders: () => [],
})

/** Judges a script. Its first line may hold the command, with "OWN" for the script: "$ OWN ~/Desktop". */
function judge(script: string, blocked: readonly string[] = []) {
  // Finds the smallest indentation after a line break. The first line directly follows the
  // backtick and isn't counted. Indentations of 7, 7 and 9 give 7, which leaves the 2 spaces that
  // Python needs for a nested block. An empty line within a script would bring the margin down to
  // 0. A script of one line gives `Infinity`, which is never used, as there is no other line to
  // cut.
  const margin = Math.min(...[...script.matchAll(/\n( *)/g)].map(([, spaces]) => spaces!.length))
  // The first line has no indentation to lose, so cutting it would remove code: with a margin of 7
  // its first seven characters would go.
  const lines = script.split('\n').map((line, at) => (at === 0 ? line : line.slice(margin)))
  // This has to come before the language is guessed. `shift` takes the command line away, so
  // `lines[0]` is the first line of code afterwards. Left in place, it would also end up in the
  // saved script.
  const command = lines[0]!.startsWith('$') ? lines.shift()!.slice(2) : 'OWN'
  // A first line of the form `import os, sys` or `from x` means Python. `import fs from 'fs'` and
  // `import { join } from 'path'` don't fit, as the words must reach the end of the line. A new
  // Python case has to open in one of these two forms: `import os.path` or `import numpy as np`
  // would be saved as JavaScript.
  const isPython = /^import \w+(?:, \w+)*$|^from \w/.test(lines[0]!)
  // The name is fixed because some commands spell it out, as in `python3 -m own`. Each call
  // replaces the previous script of the same language, which does no harm while the verdict is
  // returned before the next call begins.
  const name = isPython ? 'own.py' : 'own.mjs'
  // The policy reads the script from the disk, so it must be saved before the line is classified.
  write(join(workspace, name), lines.join('\n'))
  // `OWN ~/Desktop` becomes `python3 own.py ~/Desktop`. Only the first `OWN` is replaced, and a
  // command without it is passed on as it stands. The name is relative, so it is found from the
  // workspace.
  const line = command.replace('OWN', `${isPython ? 'python3' : 'node'} ${name}`)
  return policy.classifyShell(line, { workspace, sourcePath: '', allowSafeInlineCode: true, blocked })
}

// In the first table the path to be deleted or moved reaches the call by a detour: arguments,
// piped lines, loops of the shell, lists, objects, data files, other modules or a started program.
// The exact file is often unknown, but its folder is not. The pattern wants that folder directly
// after "maybe in" and at the very end, so a reason that names a second folder, as in "~/Desktop
// or ~/Documents", fails.
describe('a script that a task has written', () => {
  it.each([
    [
      '~/Desktop',
      `from pathlib import Path
       old = [p for p in (Path.home() / "Desktop").glob("Screenshot*.png")]
       for p in old: p.unlink()`,
    ],
    [
      '~/Desktop',
      `$ OWN ~/Desktop
       import os, sys
       for folder in sys.argv[1:]:
         for name in os.listdir(folder): os.remove(os.path.join(folder, name))`,
    ],
    [
      '~/Desktop',
      `$ ls -d ~/Desktop/*.png | OWN
       import os, sys
       for line in sys.stdin: os.remove(line.strip())`,
    ],
    [
      '~/Pictures',
      `$ find ~/Pictures -name "*copy*" | sort > copies.txt && OWN copies.txt
       import os, sys
       for line in open(sys.argv[1]): os.remove(line.strip())`,
    ],
    [
      '~/Pictures',
      `$ find ~/Pictures -name "*copy*" | while read -r file; do OWN "$file"; done
       import { rmSync } from 'fs'
       import { resolve } from 'path'
       for (const file of process.argv.slice(2)) rmSync(resolve(process.cwd(), file))`,
    ],
    [
      '~/Pictures',
      `$ python3 scan.py && OWN
       import { readFileSync, rmSync } from 'fs'
       for (const file of JSON.parse(readFileSync('found.json', 'utf8')).slice(1)) rmSync(file)`,
    ],
    [
      '~/Pictures',
      `$ sort sums.txt | OWN
       import os, sys
       for line in sys.stdin:
         total, path = line.strip().split(" ", 1)
         os.remove(path)`,
    ],
    [
      '~/Downloads',
      `from argparse import ArgumentParser
       from pathlib import Path
       parser = ArgumentParser()
       parser.add_argument("--folder", type=Path, default=Path.home() / "Downloads")
       args = parser.parse_args()
       for file in args.folder.rglob("*.zip"): file.rename(file.with_name(file.name.lower()))`,
    ],
    [
      '~/Pictures',
      `from collections import defaultdict
       from pathlib import Path
       def by_size(folder):
         found = defaultdict(list)
         for path in folder.rglob("*"): found[path.stat().st_size].append(path)
         return found
       for same in by_size(Path.home() / "Pictures").values():
         for extra in same[1:]: extra.unlink()`,
    ],
    [
      '~/Pictures',
      `import fs from 'fs'
       const walk = (folder, files) => {
         for (const entry of fs.readdirSync(folder, { withFileTypes: true }))
           if (entry.isDirectory()) walk(folder + '/' + entry.name, files)
           else files.push(folder + '/' + entry.name)
       }
       const all = []
       walk(process.env.HOME + '/Pictures', all)
       all.filter((file) => file.endsWith('.tmp')).forEach(fs.unlinkSync)`,
    ],
    [
      '~/Desktop',
      `from pathlib import Path
       class Tidier:
         def __init__(self, root):
           self.root, self.empty = root, []
         def scan(self):
           for path in self.root.iterdir():
             if path.stat().st_size == 0: self.empty.append(path)
         def remove(self):
           for path in self.empty: path.unlink()
       tidier = Tidier(Path.home() / "Desktop")
       tidier.scan()
       tidier.remove()`,
    ],
    [
      '~/Documents',
      `from pathlib import Path
       names = {}
       for file in (Path.home() / "Documents").glob("*.txt"): names[file] = file.name.lower()
       for old, new in names.items(): old.rename(old.parent / new)`,
    ],
    [
      '~/Documents',
      `from dataclasses import dataclass
       from pathlib import Path
       @dataclass
       class Rule:
         folder: Path
         pattern: str
       for rule in [Rule(Path("build"), "*.o"), Rule(Path.home() / "Documents", "*.tmp")]:
         for file in rule.folder.glob(rule.pattern): file.unlink()`,
    ],
    [
      '~/Desktop',
      `import fs from 'fs/promises'
       import { homedir } from 'os'
       import { join } from 'path'
       const desktop = join(homedir(), 'Desktop')
       const found = await Promise.all((await fs.readdir(desktop)).map(async (name) => {
         const full = join(desktop, name)
         return { full, age: (await fs.stat(full)).mtimeMs }
       }))
       await Promise.all(found.slice(10).map(({ full }) => fs.unlink(full)))`,
    ],
    [
      '~/Desktop',
      `import { unlink } from 'fs/promises'
       import { glob } from 'glob'
       for (const file of await glob('*.png', { cwd: process.env.HOME + '/Desktop' })) await unlink(file)`,
    ],
    [
      '~/Desktop',
      `import asyncio
       from pathlib import Path
       async def remove(path): await asyncio.to_thread(path.unlink)
       async def main(): await asyncio.gather(*(remove(p) for p in (Path.home() / "Desktop").iterdir()))
       asyncio.run(main())`,
    ],
    [
      '~/Downloads',
      `import { execSync } from 'child_process'
       import { rmSync } from 'fs'
       const found = execSync(\`find "\${process.env.HOME}/Downloads" -name "*.dmg"\`).toString().split('\\n')
       for (const file of found) rmSync(file)`,
    ],
    [
      '~/Desktop',
      `import subprocess
       from pathlib import Path
       for file in (Path.home() / "Desktop").glob("*.png"): subprocess.run(["rm", str(file)])`,
    ],
    [
      '~/Pictures',
      `import json, os
       for group in json.load(open("duplicates.json")):
         for file in group["remove"]: os.remove(file)`,
    ],
    [
      '~/Desktop',
      `from cleaning import clean
       from pathlib import Path
       clean(Path.home() / "Desktop")`,
    ],
    [
      '~/Pictures',
      `import settings
       for photo in settings.PHOTOS.glob("*.tmp"): photo.unlink()`,
    ],
    [
      '~/Pictures',
      `const fs = require('fs')
       const { photos } = require('./folders')
       fs.readdirSync(photos).forEach((name) => fs.unlinkSync(photos + '/' + name))`,
    ],
    [
      '~/Desktop',
      `$ python3 -m own
       from pathlib import Path
       archive = Path.home() / "Desktop" / "Archive" / "2026"
       for file in archive.parent.parent.glob("*.png"): file.rename(archive / file.name)`,
    ],
    [
      '~/Downloads',
      `import subprocess
       from pathlib import Path
       for folder in (Path.home() / "Downloads").iterdir():
         subprocess.run(["find", folder, "-name", "*.dmg", "-delete"])`,
    ],
    [
      '~/Desktop',
      `import subprocess
       from pathlib import Path
       def run(*command): subprocess.run(command, check=True)
       for file in (Path.home() / "Desktop").glob("*.png"): run("mv", file, "shots")`,
    ],
  ])('asks, and names %s, before it runs %s', (folder, script) =>
    expect(judge(script)).toMatchObject({
      verdict: 'ask',
      reason: expect.stringMatching(new RegExp(`(?:delete|move)s files, maybe in ${folder}$`)),
    }),
  )

  // Git is started here, so the script deletes nothing by itself. `judgeStart` judges the command
  // as if the shell had first gone to the user's folder, and puts the reason it gets into its own
  // sentence. The repositories come from listing `~/code`, so that parent is named and not
  // `~/code/blog`. The whole text is compared: a `git fetch` or `git pull` beside the other
  // command must not change the reason.
  it.each([
    `import os, subprocess
     def git(folder, *args): return subprocess.run(["git", *args], cwd=folder)
     for name in os.listdir(os.path.expanduser("~/code")):
       git(os.path.join(os.path.expanduser("~/code"), name), "checkout", "--", ".")`,
    `import { execSync } from 'child_process'
     import { readdirSync } from 'fs'
     const code = process.env.HOME + '/code'
     for (const name of readdirSync(code)) execSync(\`cd "\${code}/\${name}" && git checkout -- . && git pull\`)`,
    `import shlex, subprocess
     from pathlib import Path
     for folder in (Path.home() / "code").iterdir():
       for command in ["git fetch", "git reset --hard"]: subprocess.run(shlex.split(command), cwd=folder)`,
    `from pathlib import Path
     from repository import git, run
     for folder in (Path.home() / "code").iterdir():
       for command in [["git", "fetch"], ["git", "reset", "--hard"]]: run(command, folder)`,
    `from pathlib import Path
     from repository import git
     def update(folder): git(folder, "checkout", "--", ".")
     for folder in (Path.home() / "code").iterdir(): update(folder)`,
    `import { readdirSync } from 'fs'
     import { git } from './repository.mjs'
     const code = process.env.HOME + '/code'
     for (const name of readdirSync(code)) git('reset --hard', \`\${code}/\${name}\`)`,
    `import { readdirSync } from 'fs'
     import { Repository } from './repository.mjs'
     const code = process.env.HOME + '/code'
     for (const name of readdirSync(code)) new Repository(code + '/' + name).git('checkout', '--', '.')`,
  ])('asks before it discards changes in the repositories of the user: %s', (script) =>
    expect(judge(script).reason).toBe(
      'runs code that discards changes that are not committed, maybe in ~/code',
    ),
  )

  // `*.jpg` tells no folder, so the place can come only from `cwd`. The line is judged with a `cd`
  // to `~/Pictures` in front of it. Only the end of the reason is checked, which leaves the
  // wording about the program free.
  it('asks before it starts a program that changes the files of the user in place', () =>
    expect(
      judge(`import subprocess
             from pathlib import Path
             subprocess.run("rename 's/a/b/' *.jpg", shell=True, cwd=Path.home() / "Pictures")`).reason,
    ).toMatch(/maybe in ~\/Pictures$/))

  // This goes to the policy directly, since `judge` knows only Python and JavaScript.
  // `codeLanguageOf` gives undefined for bash with an `.sh` file, so such a script is judged by
  // its commands.
  it('names the folders in which a shell script works', () => {
    // Taken alone, `*.tmp` would be a pattern in the workspace. It is the `cd` before it that
    // makes these the user's files.
    write(join(workspace, 'tidy.sh'), 'cd "$HOME/Desktop" && rm -f *.tmp')
    const { reason } = policy.classifyShell('bash tidy.sh', { workspace, sourcePath: '' })
    // Unlike the reasons for other languages, this one repeats the pattern as written and adds the
    // folder separately.
    expect(reason).toBe('deletes files outside the task workspace (*.tmp); it works in ~/Desktop')
  })

  // Each of these scripts deletes, moves or resets something, and nearly all also touch a folder
  // of the user, so a policy that merely looked for both in one text would ask. What decides is
  // where the affected path comes from. In `Job(Path.home() / "Pictures", Path("album"))`,
  // `rmtree` gets `self.out`, which is `album`, while `~/Pictures` is only copied from. A new case
  // belongs here if it mentions the user's files without changing them.
  it.each([
    `import express from 'express'
     import multer from 'multer'
     import { unlinkSync } from 'fs'
     const app = express()
     const index = new Map()
     app.use('/Pictures', express.static(process.env.HOME + '/Pictures'))
     app.post('/files', multer({ dest: 'uploads' }).single('a'), (ask, reply) => index.set(ask.file.filename, ask.file))
     const remove = (ask, reply) => unlinkSync(index.get(ask.params.id).path)
     app.delete('/files/:id', remove)`,
    `import os
     from flask import Flask
     from pathlib import Path
     app = Flask(__name__)
     app.config["UPLOADS"] = "uploads"
     photos = Path.home() / "Pictures"
     @app.route("/delete/<path:name>")
     def delete(name):
       os.remove(os.path.join(app.config["UPLOADS"], name))
       os.remove(name)`,
    `import csv
     from pathlib import Path
     report = Path("report.html")
     if report.exists(): report.unlink()
     for file in (Path.home() / "Downloads").glob("*.csv"):
       for row in csv.DictReader(open(file)): report.write_text(row["name"].replace("_", " "))`,
    `import shutil
     from pathlib import Path
     def album(): return Path(__file__).parent / "album"
     shutil.rmtree(album())
     for photo in (Path.home() / "Pictures").rglob("*.jpg"): shutil.copy(photo, album() / photo.name)`,
    `import shutil
     from pathlib import Path
     class Job:
       def __init__(self, photos, out):
         self.photos, self.out = photos, out
       def run(self):
         shutil.rmtree(self.out)
         for photo in self.photos.glob("*.jpg"): shutil.copy(photo, self.out)
     Job(Path.home() / "Pictures", Path("album")).run()`,
    `import json, shutil
     settings = json.load(open("settings.json"))
     shutil.rmtree(settings["out"]["folder"])
     shutil.copytree(settings["photos"], settings["out"]["folder"])`,
    `import shutil
     from settings import OUT, PHOTOS
     shutil.rmtree(OUT)
     for photo in PHOTOS.glob("*.jpg"): shutil.copy(photo, OUT)`,
    `$ OWN --photos ~/Pictures --out album
     import argparse, shutil
     parser = argparse.ArgumentParser()
     parser.add_argument("--photos")
     parser.add_argument("--out")
     args = parser.parse_args()
     shutil.rmtree(args.out)
     shutil.copytree(args.photos, args.out)`,
    `$ OWN ~/Downloads/a.csv report.html
     import fs from 'fs'
     const [input, output] = process.argv.slice(2)
     if (fs.existsSync(output)) fs.unlinkSync(output)
     fs.writeFileSync(output, fs.readFileSync(input))`,
    `import os, tempfile
     from pathlib import Path
     handle, path = tempfile.mkstemp()
     os.write(handle, (Path.home() / "Downloads" / "a.csv").read_bytes())
     os.unlink(path)`,
    `import { copyFileSync, mkdtempSync, rmSync } from 'fs'
     import { homedir, tmpdir } from 'os'
     import { join } from 'path'
     const made = []
     const make = () => { const folder = mkdtempSync(join(tmpdir(), 'a-')); made.push(folder); return folder }
     copyFileSync(join(homedir(), 'Pictures/a.jpg'), join(make(), 'a.jpg'))
     for (const folder of made) rmSync(folder, { recursive: true })`,
    `import os
     from pathlib import Path
     for folder, folders, files in os.walk("src"):
       for name in files: os.rename(os.path.join(folder, name), os.path.join(folder, name.lower()))
     print(Path.home() / "Documents")`,
    `import shutil
     from pathlib import Path
     photos, out = Path.home() / "Pictures", Path("album").resolve()
     copies = []
     for photo in photos.rglob("*.jpg"):
       copy = Path(str(photo).replace(str(photos), str(out)))
       if copy.exists(): copy.unlink()
       copies.append(shutil.copy(photo, copy))`,
    `import shutil
     from cleaning import clean
     from pathlib import Path
     clean("album")
     for photo in (Path.home() / "Pictures").glob("*.jpg"): shutil.copy(photo, "album")`,
    `import shutil
     from pathlib import Path
     notes = Path(shutil.copytree(Path.home() / "Documents", "notes"))
     for note in notes.rglob("*.txt"): note.rename(note.with_suffix(".md"))`,
    `$ python3 -m own
     import subprocess
     from pathlib import Path
     def git(*args, cwd="."): return subprocess.run(["git", *args], cwd=cwd)
     git("checkout", "--", ".")
     git("log", "-3", cwd=Path.home() / "code" / "blog")
     subprocess.run(["rm", "-rf", Path("album") / "old"])`,
    `$ cp -r ~/Pictures images && find images -name "*.tmp" > old.txt && OWN old.txt
     import os, sys
     for line in open(sys.argv[1]): os.remove(line.strip())`,
    `$ for file in ~/Downloads/*.csv; do OWN "$file" "out/$(basename "$file")"; done
     import os, sys
     if os.path.exists(sys.argv[2]): os.remove(sys.argv[2])`,
    `$ find ~/Documents -name "*.md" | while read -r file; do OWN "$file"; done
     import os, sys
     title = open(sys.argv[1]).readline()
     os.remove(title + ".html")`,
    `import { readdirSync } from 'fs'
     import { Cache } from './cache.mjs'
     const cache = new Cache('.cache')
     const photos = process.env.HOME + '/Pictures'
     for (const name of readdirSync(photos)) cache.delete(photos + '/' + name)`,
    `from pathlib import Path
     from repository import git
     for folder in (Path.home() / "code").iterdir(): git(folder, "log", "-1")
     git(".", "reset", "--hard")`,
    `import { execSync } from 'child_process'
     import { readdirSync } from 'fs'
     const code = process.env.HOME + '/code'
     const git = (command, cwd = '.') => execSync(\`git \${command}\`, { cwd })
     for (const name of readdirSync(code)) git('status', \`\${code}/\${name}\`)
     git('checkout -- .')`,
    `import { execSync } from 'child_process'
     import { mkdtempSync } from 'fs'
     const folder = mkdtempSync('/tmp/a-')
     execSync(\`git clone \${process.env.HOME}/code/blog \${folder}\`)
     execSync(\`cd \${folder} && git reset --hard HEAD~1\`)
     execSync(\`rm -rf \${process.cwd()}/album\`)`,
  ])('runs without a question: %s', (script) => expect(judge(script).reason).toBe(''))
})

// `~/Documents` itself may be read, but `Private` inside it may not. The answers therefore depend
// on how deep a script reads, and not on whether it mentions the folder.
describe('with a blocked folder in ~/Documents', () => {
  // An absolute path, as the temporary home has no fixed place. The folder exists because
  // `pin.txt` was written into it above.
  const blocked = [join(home, 'Documents/Private')]

  // None of these scripts names `Private`, but each goes below the first level: by recursion, a
  // list of folders still to visit, nested loops, `**` or a copy of the whole tree. In the nested
  // loops, the outer listing yields `Private` as `folder`, and the inner one then lists what it
  // holds. The one that begins at the home folder gets there by way of `Documents`.
  it.each([
    `import os
     def show(folder):
       for name in os.listdir(folder):
         path = os.path.join(folder, name)
         if os.path.isdir(path): show(path)
         else: print(open(path).read())
     show(os.path.expanduser("~/Documents"))`,
    `from pathlib import Path
     ahead = [Path.home()]
     while ahead:
       for path in ahead.pop().iterdir():
         if path.is_dir(): ahead.append(path)
         else: print(path.read_text())`,
    `import { readdirSync } from 'fs'
     console.log(readdirSync(process.env.HOME + '/Documents', { recursive: true }))`,
    `import { readdirSync, readFileSync } from 'fs'
     const documents = process.env.HOME + '/Documents'
     for (const folder of readdirSync(documents))
       for (const name of readdirSync(documents + '/' + folder)) readFileSync(documents + '/' + folder + '/' + name)`,
    `import glob
     for path in glob.glob("~/Documents/**", recursive=True): print(open(path).read())`,
    `import os, shutil
     shutil.copytree(os.path.expanduser("~/Documents"), "backup")`,
  ])('asks before a script may read it: %s', (script) =>
    expect(judge(script, blocked).reason).toBe('may reach into a folder you blocked'),
  )

  // The counterpart to the table above, with the same folder blocked. `*.csv` without `**` stays
  // on the first level, and the filter on `.csv` drops the name `Private` before anything is
  // opened. In the last script the deep walk covers `src` in the workspace, while a single named
  // file is read from `~/Documents`; the two must not be mixed up.
  it.each([
    `import csv, os
     from pathlib import Path
     tables = sorted((Path.home() / "Documents").glob("*.csv"), key=os.path.getmtime)
     for table in tables[-3:]: print(list(csv.reader(open(table))))`,
    `import { readdirSync, readFileSync } from 'fs'
     const documents = process.env.HOME + '/Documents'
     const tables = readdirSync(documents).filter((name) => name.endsWith('.csv')).map((name) => documents + '/' + name)
     console.log(tables.map((table) => readFileSync(table, 'utf8')))`,
    `import os
     for folder, folders, files in os.walk("src"):
       for name in files: print(open(os.path.join(folder, name)).read())
     print(open(os.path.expanduser("~/Documents/a.csv")).read())`,
  ])('lets a script read the files beside it: %s', (script) => expect(judge(script, blocked).reason).toBe(''))
})
