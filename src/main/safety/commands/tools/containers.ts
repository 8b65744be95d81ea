/*
 * Judges commands for containers, images and clusters. For a container that is started or entered,
 * it checks which files, network and variables of the computer the container can reach, and then
 * often judges the command inside like one typed directly. Builds are followed to the place where
 * they leave their result, so that pushes to a registry and writes to a folder are noticed. The
 * docker table reuses the same rules for the short and the long spelling of a command, and tables
 * for kubectl, helm and local clusters follow, where reading is listed, deletion is refused and
 * most other changes lead to a question.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { isRegenerable, replacesIn, writeTargets } from '../places/targets.ts'
import { optionValues, plainWord, type ShellWord } from '../shell/word.ts'
import { allow, ask, type Verdict, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { SHELLS } from './readers.ts'
import { asks, builds, commands, edits, except, isInProject, reads, refuses, unlisted } from './table.ts'

const DELETES = refuses('deletes Docker containers, images or volumes')
const STOPS = asks('stops containers this task did not start')
const PUSHES = 'publishes an image to a registry'
/**
 * Shared by the commands of docker and compose that only show something, so an option added here
 * is accepted for all of them.
 */
const SHOWS = `-aqfstln= --all --quiet --no-trunc --last= --latest --size --filter= --format: --tail= --since= --until= --follow --timestamps --details
  --no-stream --digests --tree --human --services --status= --volumes --hash= --images --profiles --resolve-image-digests`

/** Without "--privileged", host namespaces, devices and variables that are only passed on by name. */
const RUN = compileOptions(
  `-itdPv=e=w=p=u=l=m=h= --interactive --tty --detach --rm --init --volume= --mount= --env= --env-file= --workdir= --publish= --user= --name=
  --label= --hostname= --memory= --cpus= --shm-size= --platform= --pull= --entrypoint= --network= --net= --read-only --tmpfs= --add-host=
  --expose= --stop-signal= --restart= --health-cmd= --quiet -q --gpus= --service-ports --no-deps --build --index= -T --no-TTY --ulimit=`,
  { stops: true },
)

/**
 * Collects the paths of this computer that are mounted. "./src:/app" gives "./src" and
 * "c:/work:/app" gives "c:/work", as a drive letter may come before the first separator. A named
 * volume such as "data:/var/lib" gives nothing, because it is no path here. From
 * "type=bind,source=./src,target=/app" the text up to the comma is taken.
 */
const hostPaths = (args: string[]) => [
  ...optionValues(args, '-v', '--volume').flatMap(
    (volume) => /^((?:[a-z]:)?[./~$].*?)(?::|$)/i.exec(volume)?.[1] ?? [],
  ),
  ...optionValues(args, '--mount').flatMap(
    (mount) => /\b(?:source|src)=([./~$][^,]*)/.exec(mount)?.[1] ?? [],
  ),
]

/** What a container can reach of this computer: only files of the project. */
function isolation(call: Call): Verdict {
  const { args } = call
  // Reading stops at the first word that is no option, so "first" is the place of the image or the
  // container.
  const { unlisted: option, first } = readOptions(args, RUN)
  // An unlisted option such as "--privileged" ends the check here, since the place of the image is
  // then uncertain too.
  if (option) return unlisted(call, option)
  // A "-v" after the image belongs to the command inside and must not be read as a mount.
  const own = args.slice(0, first)
  // The Docker socket counts as outside even when its path lies in the project, because whoever
  // can use it controls the engine.
  const outside = hostPaths(own).find((path) => !isInProject(path, call) || /docker\.sock/.test(path))
  if (outside) return ask(`lets a container reach files outside the project (${outside})`)
  // "-e TOKEN" without "=" copies the value from this computer, while "-e MODE=dev" states its
  // own. The networks "host" and "container:name" give up the separate network.
  const shares =
    optionValues(own, '--network', '--net').some((network) => /host|container:/.test(network)) ||
    optionValues(own, '-e', '--env').some((variable) => !variable.includes('='))
  return shares ? unlisted(call, 'with the network or the variables of your Mac') : allow()
}

/**
 * A shell without arguments holds no command that could be judged. "sh -c ls" has three words and
 * does not count.
 */
const opensShell = (command: readonly ShellWord[]) => command.length === 1 && SHELLS.has(command[0]!.value)

/**
 * A new container has its own files, so the command inside matters only when something is mounted.
 */
const runsImage: Rule = (call) => {
  const { args, rawArgs, again, state } = call
  const { first } = readOptions(args, RUN)
  // The entry point comes first, then the words after the image. "--entrypoint sh image -c ls" is
  // therefore judged as "sh -c ls". The raw words are kept for the second judgement, and the entry
  // point, a plain string, is turned into such a word.
  const command = [
    ...optionValues(args.slice(0, first), '--entrypoint').map(plainWord),
    ...rawArgs.slice(first + 1),
  ]
  // A volume may hold data of the user's, and a mounted folder is the project.
  const mounts = optionValues(args.slice(0, first), '-v', '--volume', '--mount').length > 0
  // Without a mount the command cannot change files of this computer, and without a command there
  // is nothing to judge.
  const changesFiles = mounts && command.length > 0 && !opensShell(command)
  return worst(isolation(call), changesFiles ? again(command, { state: { ...state, prose: true } }) : allow())
}

/** The container may be one that the user works with, so the command is judged like any other. */
const runsInside: Rule = (call) => {
  // For an unlisted option the place of the container is uncertain, so the command is not judged.
  // The verdict of isolation, which reports that option, then decides.
  const { first, unlisted: option } = readOptions(call.args, RUN)
  const command = call.rawArgs.slice(first + 1)
  return worst(isolation(call), option || opensShell(command) ? allow() : call.again(command))
}

/**
 * The only listed value for "--network" is "default". The build context may be "-", "." or a path;
 * an address with a colon does not fit the pattern.
 */
const BUILD = builds(
  `-qt=f=o: --tag= --file= --build-arg= --target= --platform= --no-cache --pull --progress= --label= --load --quiet --output: --cache-from=
  --cache-to: --rm --force-rm --no-cache-filter= --network=default`,
  { match: /^(?:-|\.|[\w./~-]+)$/ },
)

/** Judges where a build leaves its result or its cache: "type=local,dest=out", or only a folder. */
function exported(output: string, call: Call): Verdict {
  // Splits "type=local,dest=out" into its fields. Keys are trimmed and put in lower case, and a
  // later field replaces an earlier one of the same name.
  const fields = new Map(
    output
      .replaceAll('"', '')
      .split(',')
      .map((field): [string, string] => {
        // The rest is joined again, so a value that contains "=" stays whole.
        const [key = '', ...value] = field.split('=')
        return [key.trim().toLowerCase(), value.join('=').trim()]
      }),
  )
  // Text without "=" is itself the folder. With fields but no "dest", the result is "-", which
  // stands for no folder here.
  const folder = output.includes('=') ? (fields.get('dest') ?? '-') : output
  // A plain folder has no type field, and "local" is what it means then.
  const type = fields.get('type') ?? 'local'
  // Other types, such as "registry", and any "push" value like "true" send the result away, so
  // they are asked about before the folder is looked at.
  if (
    !/^(?:local|tar|oci|docker|image|cacheonly|inline)$/.test(type) ||
    !/^(?:false)?$/.test(fields.get('push') ?? '')
  )
    return ask(PUSHES)
  if (folder === '-') return allow()
  // A folder that can be made again and lies in the project may be overwritten. For another one,
  // replacesIn also judges what would be replaced there.
  const isMadeAgain = isRegenerable(folder) && isInProject(folder, call)
  return worst(writeTargets([folder], call, 'builds'), isMadeAgain ? allow() : replacesIn(folder, call))
}

/**
 * Each output and each cache target is judged by itself, so one that pushes is enough to hold the
 * build.
 */
const build: Rule = (call) =>
  worst(
    BUILD(call),
    ...optionValues(call.args, '-o', '--output', '--cache-to').map((output) => exported(output, call)),
    call.args.some((arg) => arg.startsWith('--push')) ? ask(PUSHES) : allow(),
  )

/** Copying out of a container writes a file here. */
const copiesFiles: Rule = (call) => {
  // The second word is the destination. In "cp web:/app/log ./log" it is "./log", which is judged
  // as a written file. A destination with a colon lies in a container, so nothing is written here.
  const [, to = ''] = call.args.filter((arg) => !arg.startsWith('-'))
  // Words with a name and a colon are paths in a container and are skipped; the others are paths
  // of this computer and must be in the project.
  const elsewhere = call.args.find((arg) => !/^-|\w:/.test(arg) && !isInProject(arg, call))
  return worst(
    elsewhere ? ask(`lets a container reach files outside the project (${elsewhere})`) : allow(),
    to.includes(':') ? allow() : writeTargets([to], call),
  )
}

/**
 * "run" shares its rule with "exec" because the service name stands where the container name
 * would. "down" alone leads to a question, but with "-v", "--volumes" or "--rmi" it also deletes
 * data or images and is refused.
 */
const compose = commands(
  '-f< -p= --file< --project-name= --profile= --env-file= --project-directory< --progress= --ansi= --verbose --compatibility',
  {
    'ps logs images top ls version events port config stats volumes': reads(SHOWS),
    'up create start build pull watch': builds(
      `-dqtVy --detach --build --force-recreate --no-deps --remove-orphans --wait --wait-timeout= --scale= --no-cache --pull? --quiet --quiet-pull
      --no-build --no-start --abort-on-container-exit --exit-code-from= --timeout= --renew-anon-volumes --parallel --ignore-pull-failures --progress= --build-arg=`,
    ),
    'exec run': runsInside,
    rm: refuses('deletes Docker containers or volumes'),
    'down stop kill': except(
      asks('stops Docker services you may be using'),
      (args) => args.some((arg) => /^(?:-v|--volumes|--rmi)/.test(arg)),
      refuses('deletes Docker containers or volumes').held!,
    ),
    'restart pause unpause': STOPS,
    push: asks(PUSHES),
  },
)

/**
 * Gives each kind of object the same entries for listing, deleting and creating; the argument adds
 * what only that kind has.
 */
const objects = (table: Record<string, Rule> = {}) =>
  commands('', {
    'ls list inspect': reads(SHOWS),
    'prune rm remove': DELETES,
    create: edits('-d= --driver= --label='),
    ...table,
  })
/**
 * Used twice, so that "docker run" and "docker container run" get the same verdict. A new entry
 * here takes effect in both places.
 */
const containers = {
  'logs top stats port diff': reads(SHOWS),
  'run create': runsImage,
  exec: runsInside,
  start: edits('-ai'),
  cp: copiesFiles,
  'kill stop restart pause': STOPS,
}

/**
 * "build" is one rule in three places, for the plain command, "buildx" and "image". "bake" is
 * asked about as a push, because its outputs are set in a file and do not show in the arguments.
 */
const docker = commands('-D --context= --log-level= -l= --version -v', {
  'ps images info version inspect history search': reads(SHOWS),
  ...containers,
  pull: edits('-aq --platform= --quiet --all-tags'),
  tag: edits(),
  'save export': edits('-o> --output> --platform='),
  load: edits('-qi= --input= --quiet'),
  build,
  buildx: commands('--builder=', {
    build,
    'ls inspect du version': reads(SHOWS),
    'prune rm': DELETES,
    bake: asks(PUSHES),
  }),
  container: objects(containers),
  image: objects({
    history: reads(SHOWS),
    build,
    'pull tag': edits('-q --quiet --platform='),
    push: asks(PUSHES),
  }),
  'volume network': objects(),
  system: commands('', { 'df info events': reads(SHOWS), prune: DELETES }),
  'builder manifest': commands('', { 'inspect ls': reads(SHOWS), 'prune rm': DELETES, push: asks(PUSHES) }),
  context: commands('', { 'ls show inspect': reads(SHOWS) }),
  compose,
  'rm rmi': DELETES,
  push: asks(PUSHES),
  'login logout': asks('signs in to a container registry'),
})

const CHANGES_CLUSTER = 'changes your cluster'
/**
 * Accepted before the subcommand as well as after it, since kubectl and helm take these options in
 * both places.
 */
const SCOPE = `-n= -A --namespace= --context= --cluster= --all-namespaces`
/**
 * Serves kubectl and helm alike. "--raw" is not in the list, as it can request any path of the
 * cluster's interface.
 */
const GETS = `${SCOPE} -wLfqac=l=o= --selector= --output= --watch --show-labels --sort-by= --field-selector= --no-headers --label-columns= --tail= --since= --previous
  --follow --container= --timestamps --all-containers --prefix --containers --limit= --ignore-not-found --show-managed-fields? --recursive --api-version= --client --short
  --for= --types= --verbs= --namespaced? --api-group= --max-log-requests= --chunk-size= --all --revision= --kube-context= --filter= --versions --devel --max=`
/**
 * Matches "secret", "secrets/db" and "pods,secrets", but not "secret-reader", which is only a name
 * that begins alike.
 */
const SECRET_OBJECT = /^secrets?(?:$|[/,.])|,secrets?\b/i

/**
 * The fallbacks ask, so an unlisted subcommand of kubectl or helm is not allowed unseen. The
 * pattern with "dump" keeps "cluster-info dump" from passing as a short status. For helm, "get
 * values" falls to the question about keys, because values often carry passwords. A port may be
 * forwarded without that question about other machines only while each given address is the local
 * one.
 */
export const CONTAINER_RULES = rulesFor({
  'docker podman nerdctl': docker,
  'docker-compose podman-compose': compose,
  hadolint: reads('--ignore= -f= --format='),
  kubectl: commands(SCOPE, {
    get: except(
      reads(GETS),
      (args) => args.some((arg) => SECRET_OBJECT.test(arg)),
      ask('reads keys or credentials of your cluster'),
    ),
    'describe logs top version cluster-info api-resources api-versions explain events': reads(GETS, {
      match: /^(?!dump$)/,
    }),
    config: commands('', {
      'view get-contexts current-context get-clusters': reads('-o= --output= --minify --no-headers'),
      '*': asks(CHANGES_CLUSTER),
    }),
    rollout: commands(SCOPE, { 'status history': reads(GETS), '*': asks(CHANGES_CLUSTER) }),
    auth: commands(SCOPE, { 'can-i whoami': reads(GETS) }),
    'port-forward': except(
      edits(`${SCOPE} --address=`),
      (args) =>
        optionValues(args, '--address').some((address) => !/^(?:localhost|127\.0\.0\.1)$/.test(address)),
      ask('opens a service of your cluster to other machines'),
    ),
    delete: refuses('deletes resources with kubectl'),
    '*': asks(CHANGES_CLUSTER),
  }),
  helm: commands(`${SCOPE} --kube-context=`, {
    'list ls status history search show version env': reads(GETS),
    get: commands(SCOPE, {
      'notes hooks manifest metadata': reads(GETS),
      '*': asks('reads keys or credentials of your cluster'),
    }),
    repo: commands('', { list: reads(GETS), '*': asks('adds sources of charts') }),
    'template lint': builds(
      `${SCOPE} -f= --values= --set: --set-string: --debug --strict --version= --output-dir> --include-crds --show-only= -s=`,
      {
        match: /^[\w./~-]+$/,
      },
    ),
    dependency: commands('', { list: reads(), 'build update': builds() }),
    delete: refuses('deletes resources with helm'),
    '*': asks(CHANGES_CLUSTER),
  }),
  'minikube kind k3d': commands('-p= --profile=', {
    'status ip version': reads('-o= -p= --output='),
    'get profile cluster node': commands('', { 'list clusters nodes': reads('-o= --output=') }),
    delete: refuses('deletes a local cluster'),
    '*': asks(CHANGES_CLUSTER),
  }),
})
