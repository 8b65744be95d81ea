/** One type a line: its name as ripgrep has it, then the file names that belong to it. */
const TABLE = `
ada *.adb *.ads
agda *.agda *.lagda
aidl *.aidl
amake *.bp *.mk
asciidoc *.adoc *.asc *.asciidoc
asm *.S *.asm *.s
asp *.ascx *.ascx.cs *.ascx.vb *.aspx *.aspx.cs *.aspx.vb
ats *.ats *.dats *.hats *.sats
avro *.avdl *.avpr *.avsc
awk *.awk
bat *.bat
batch *.bat
bazel *.BUILD *.bazel *.bazelrc *.bzl BUILD WORKSPACE
bitbake *.bb *.bbappend *.bbclass *.conf *.inc
brotli *.br
buildstream *.bst
bzip2 *.bz2 *.tbz2
c *.[chH] *.[chH].in *.cats
cabal *.cabal
cbor *.cbor
ceylon *.ceylon
clojure *.clj *.cljc *.cljs *.cljx
cmake *.cmake CMakeLists.txt
cmd *.bat *.cmd
coffeescript *.coffee
config *.cfg *.conf *.config *.ini
container *Containerfile* *Dockerfile*
coq *.v
cpp *.[ChH] *.[ChH].in *.[ch]pp *.[ch]pp.in *.[ch]xx *.[ch]xx.in *.cc *.cc.in *.hh *.hh.in *.inl
creole *.creole
crystal *.cr Projectfile
cs *.cs
csharp *.cs
cshtml *.cshtml
css *.css *.scss
csv *.csv
cuda *.cu *.cuh
cython *.pxd *.pxi *.pyx
d *.d
dart *.dart
dhall *.dhall
diff *.diff *.patch
dita *.dita *.ditamap *.ditaval
docker *Dockerfile*
dvc *.dvc Dvcfile
ebuild *.ebuild
edn *.edn
elisp *.el
elixir *.eex *.ex *.exs *.heex *.livemd
elm *.elm
erb *.erb
erlang *.erl *.hrl
fidl *.fidl
fish *.fish
flatbuffers *.fbs
fortran *.F *.F77 *.F90 *.F95 *.f *.f77 *.f90 *.f95 *.pfo
fsharp *.fs *.fsi *.fsx
fut .fut
gap *.g *.gap *.gd *.gi *.tst
gn *.gn *.gni
go *.go
gprbuild *.gpr
gradle *.gradle
graphql *.graphql *.graphqls
groovy *.gradle *.groovy
gzip *.gz *.tgz
h *.h *.hpp
haml *.haml
hare *.ha
haskell *.c2hs *.cpphs *.hs *.hsc *.lhs
hbs *.hbs
hs *.hs *.lhs
html *.ejs *.htm *.html
idris *.idr *.lidr
janet *.janet
java *.java *.jsp *.jspx *.properties
jinja *.j2 *.jinja *.jinja2
jl *.jl
js *.cjs *.js *.jsx *.mjs *.vue
json *.json composer.lock
jsonl *.jsonl
julia *.jl
jupyter *.ipynb *.jpynb
k *.k
kotlin *.kt *.kts
lean *.lean
less *.less
license *[.-]LICEN[CS]E* AGPL-*[0-9]* APACHE-*[0-9]* BSD-*[0-9]* CC-BY-* COPYING COPYING[.-]* COPYRIGHT COPYRIGHT[.-]* EULA EULA[.-]* GFDL-*[0-9]* GNU-*[0-9]* GPL-*[0-9]* LGPL-*[0-9]* LICEN[CS]E LICEN[CS]E[.-]* MIT-*[0-9]* MPL-*[0-9]* NOTICE NOTICE[.-]* OFL-*[0-9]* PATENTS PATENTS[.-]* UNLICEN[CS]E UNLICEN[CS]E[.-]* agpl[.-]* gpl[.-]* lgpl[.-]* licen[cs]e licen[cs]e.*
lisp *.el *.jl *.lisp *.lsp *.sc *.scm
llvm *.ll
lock *.lock package-lock.json
log *.log
lua *.lua
lz4 *.lz4
lzma *.lzma
m4 *.ac *.m4
make *.mak *.mk [Gg][Nn][Uu]makefile [Gg][Nn][Uu]makefile.am [Gg][Nn][Uu]makefile.in [Mm]akefile [Mm]akefile.am [Mm]akefile.in
mako *.mako *.mao
man *.[0-9][cEFMmpSx] *.[0-9lnpx]
markdown *.markdown *.md *.mdown *.mdx *.mkdn
matlab *.m
md *.markdown *.md *.mdown *.mdx *.mkdn
meson meson.build meson_options.txt
minified *.min.css *.min.html *.min.js
mint *.mint
mk mkfile
ml *.ml
motoko *.mo
msbuild *.csproj *.fsproj *.proj *.props *.targets *.vcxproj
nim *.nim *.nimble *.nimf *.nims
nix *.nix
objc *.h *.m
objcpp *.h *.mm
ocaml *.ml *.mli *.mll *.mly
org *.org *.org_archive
pascal *.dpr *.inc *.lpr *.pas *.pp
pdf *.pdf
perl *.PL *.perl *.pl *.plh *.plx *.pm *.t
php *.php *.php3 *.php4 *.php5 *.phtml
po *.po
pod *.pod
postscript *.eps *.ps
prolog *.P *.pl *.pro *.prolog
protobuf *.proto
ps *.cdxml *.ps1 *.ps1xml *.psd1 *.psm1
puppet *.erb *.pp *.rb
purs *.purs
py *.py *.pyi
python *.py *.pyi
qmake *.prf *.pri *.pro
qml *.qml
r *.R *.Rmd *.Rnw *.r
racket *.rkt
raku *.p6 *.pl6 *.pm6 *.raku *.rakudoc *.rakumod *.rakutest
rdoc *.rdoc
readme *README README*
reasonml *.re *.rei
red *.r *.red *.reds
rescript *.res *.resi
robot *.robot
rst *.rst
ruby *.gemspec *.rb *.rbw .irbrc Gemfile Rakefile config.ru
rust *.rs
sass *.sass *.scss
scala *.sbt *.scala
sh *.bash *.bashrc *.csh *.cshrc *.ksh *.kshrc *.sh *.tcsh *.zsh .bash_login .bash_logout .bash_profile .bashrc .cshrc .kshrc .login .logout .profile .tcshrc .zlogin .zlogout .zprofile .zshenv .zshrc bash_login bash_logout bash_profile bashrc profile zlogin zlogout zprofile zshenv zshrc
slim *.skim *.slim *.slime
smarty *.tpl
sml *.sig *.sml
solidity *.sol
soy *.soy
spark *.spark
spec *.spec
sql *.psql *.sql
stylus *.styl
sv *.h *.sv *.svh *.v *.vg
svelte *.svelte
svg *.svg
swift *.swift
swig *.def *.i
systemd *.automount *.conf *.device *.link *.mount *.path *.scope *.service *.slice *.socket *.swap *.target *.timer
taskpaper *.taskpaper
tcl *.tcl
tex *.bib *.cls *.dtx *.ins *.ltx *.sty *.tex
texinfo *.texi
textile *.textile
tf *.tf
thrift *.thrift
toml *.toml Cargo.lock
ts *.cts *.mts *.ts *.tsx
twig *.twig
txt *.txt
typescript *.cts *.mts *.ts *.tsx
typoscript *.ts *.typoscript
typst *.typ
usd *.usd *.usda *.usdc
v *.v *.vsh
vala *.vala
vb *.vb
vcl *.vcl
verilog *.sv *.svh *.v *.vh
vhdl *.vhd *.vhdl
vim *.vim
vimscript *.vim
vue *.vue
webidl *.idl *.webidl *.widl
wgsl *.wgsl
wiki *.mediawiki *.wiki
xml *.dtd *.rng *.sch *.xhtml *.xjb *.xml *.xml.dist *.xsd *.xsl *.xslt
xz *.txz *.xz
yacc *.y
yaml *.yaml *.yml
yang *.yang
z *.Z
zig *.zig
zsh *.zsh .zlogin .zlogout .zprofile .zshenv .zshrc zlogin zlogout zprofile zshenv zshrc
zstd *.zst *.zstd
`

/**
 * Each line of the table becomes one entry: the first word is the key, the other words are its
 * globs. "ada *.adb *.ads" gives the key "ada" with the two globs "*.adb" and "*.ads". `trim`
 * removes the line breaks next to the backticks, which would otherwise add entries with an empty
 * name. The split is at single spaces, so a doubled space would put an empty glob into the list.
 * Two names may share globs, as "cs" and "csharp" do, but a name that came twice would keep only
 * its last line.
 */
const TYPES = new Map(
  TABLE.trim()
    .split('\n')
    .map((line) => line.split(' '))
    .map(([name = '', ...globs]) => [name, globs]),
)

/** The table's globs have only "*" and sets of characters such as "[ch]". */
const sourceOf = (glob: string): string =>
  glob.replace(/[.+^$(){}|\\]/g, String.raw`\$&`).replaceAll('*', '.*')

/** Tests file names. A type that is not in the table stands for the file extension of that name. */
export function fileTypeMatcher(types: readonly string[]): (name: string) => boolean {
  // An empty list has to be handled here, because the joined pattern would be `^(?:)$`, which
  // accepts an empty name. Without types nothing matches. That suits a list of types to leave out;
  // `wantedFiles` handles an empty list of types to include by itself.
  if (types.length === 0) return () => false
  // The globs of several types are pooled, so a name needs to fit just one of them. The type
  // "yaml" gives "*.yaml" and "*.yml", while "foo", which has no entry, gives "*.foo".
  const globs = types.flatMap((type) => TYPES.get(type) ?? [`*.${type}`])
  // The group makes `^` and `$` hold for each alternative; without it they would bind only to the
  // first and the last. "yaml" becomes `^(?:.*\.yaml|.*\.yml)$`, and a set such as "[chH]" goes
  // through unchanged, since it means the same in a regular expression. `sourceOf` has to escape
  // the dots before it writes `.*` for a star, or the new dots would be escaped too. Capitals
  // count, which is why the table lists both "*.R" and "*.r".
  const pattern = new RegExp(`^(?:${globs.map(sourceOf).join('|')})$`)
  // This expects the bare name of a file, not its path: an entry without a star, such as
  // "Gemfile", would not match "app/Gemfile". The expression has no `g` flag, so it keeps no
  // position between calls and one matcher can serve a whole search.
  return (name) => pattern.test(name)
}
