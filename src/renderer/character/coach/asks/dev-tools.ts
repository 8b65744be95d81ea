/** Tools, languages and frameworks that are set up in a terminal. */
export const DEV_TOOLS: ReadonlySet<string> = new Set(
  `julia rust rustup cargo python python3 pip pipx uv poetry conda miniconda anaconda pyenv node node.js
  nodejs npm npx pnpm yarn bun deno nvm typescript ts-node javascript go golang ruby rails gem bundler
  rbenv php composer laravel perl lua luarocks swift swiftpm kotlin java jdk openjdk maven gradle scala
  sbt clojure leiningen c c++ cpp clang gcc cmake make ninja c# csharp dotnet .net fsharp f# elixir erlang
  mix phoenix haskell ghc cabal stack ocaml opam zig nim crystal dart flutter r rscript matlab octave
  fortran cobol assembly nasm wasm webassembly emscripten react next next.js nextjs vue nuxt svelte
  sveltekit angular solid solidjs astro remix gatsby vite webpack esbuild rollup parcel tailwind
  tailwindcss django flask fastapi express nest nestjs hono koa spring springboot quarkus micronaut actix
  axum rocket gin fiber echo docker podman kubernetes k8s kubectl minikube kind helm terraform ansible
  pulumi vagrant nix git gh brew homebrew apt macports curl wget ssh tmux vim neovim nvim emacs zsh bash
  fish oh-my-zsh starship postgres postgresql psql mysql mariadb sqlite sqlite3 redis mongodb mongo duckdb
  clickhouse supabase vercel netlify firebase aws awscli gcloud azure az fly flyctl railway heroku
  wrangler cloudflare ollama llama.cpp llamacpp pytorch torch tensorflow jax keras jupyter jupyterlab
  huggingface transformers langchain openai anthropic claude codex expo react-native reactnative
  xcodebuild fastlane cocoapods pod tauri electron wails unity godot bevy love2d pygame processing arduino
  platformio esp-idf raspberry micropython`.split(/\s+/),
)
