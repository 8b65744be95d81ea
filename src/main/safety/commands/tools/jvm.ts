/*
 * Decides which command lines of JVM and Android tools may run without a question. Most entries
 * pair a list of known options with a pattern for the operands, and helpers from table.ts turn
 * that pair into a rule. Compilers and build tools are wrapped in versionOr, which settles version
 * queries and read-only tasks before the option list is consulted. The jar entry goes by its mode
 * letter instead, and adb by its whole argument line.
 */
import { type Rule, rulesFor } from '../context.ts'
import { replacesIn, writeTargets } from '../places/targets.ts'
import { allow, ask, worst } from '../verdict.ts'
import { builds, dashWords, edits, reading, reads, unlisted } from './table.ts'

/**
 * Project prefixes and suffixes are both accepted: in ":app:assembleRelease" the group takes
 * ":app:", "assemble" matches and "\w*" takes "Release". A task such as "publish" has no entry and
 * does not match.
 */
const GRADLE_TASK =
  /^(?::?[\w.-]+:)*(?:build|assemble|check|test|clean|run|bootRun|bootJar|jar|classes|lint|detekt|ktlint\w*|spotless\w*|compile|connected|generate|process|dependencies|tasks|projects|properties|help|wrapper|javadoc|jacoco\w*|integrationTest|bundle|package)\w*$/
/**
 * Unlike the Gradle pattern, plugin goals are spelled out after the colon: "dependency:tree"
 * matches, "dependency:copy" does not, and neither does "deploy".
 */
const MAVEN_GOAL =
  /^(?:clean|validate|initialize|compile|test-compile|test|package|integration-test|verify|install|site|dependency:(?:tree|resolve|list|analyze)|spring-boot:(?:run|build-image)|quarkus:dev|versions:display-[\w-]+|spotless:\w+|checkstyle:check|help:[\w-]+|jacoco:report|surefire:test|failsafe:\w+|wrapper:wrapper)$/

const gradle = builds(
  `-qisdSxcmt -x= --info --stacktrace --debug --quiet --no-daemon --daemon --offline --parallel --no-parallel --tests= --console= --scan
  --rerun-tasks --refresh-dependencies --continue --warning-mode= --build-cache --no-build-cache --dry-run --exclude-task= --configuration= --all
  --configuration-cache --profile --stop --status --continuous --max-workers= -Dorg.gradle.daemon=* -Dorg.gradle.parallel=* -Dorg.gradle.caching=* -Dspring.profiles.active=* -Pversion=*`,
  { match: GRADLE_TASK },
)
/**
 * In the notation of options.ts, "-f<" marks the value of -f as a project file that is run, and
 * "-T*" covers joined forms such as "-T1C".
 */
const maven = builds(
  dashWords(`-q -B -U -o -e -X -pl= -am -amd -T= -T* -P= -P* -f< -rf= -ntp -DskipTests* -Dtest=* -Dmaven.test.* -Dspring-boot.run.profiles=*
  -Dspring.profiles.active=* -DskipITs* -Drevision=* -Dcheckstyle.skip* -Dit.test=* -DfailIfNoTests=* -batch-mode -no-transfer-progress
  -quiet -update-snapshots -offline -also-make -projects= -threads= -fail-at-end -fae -ff`),
  { match: MAVEN_GOAL },
)
const versionOr = (rule: Rule): Rule =>
  reading((call) => {
    // The arguments are joined so that the flag must stand alone: "-version" passes, while
    // "-version -jar a.jar" goes on to the rule. This test comes first, so a read-only task can
    // still ask for the version.
    if (/^--?v(?:ersion)?$/.test(call.args.join(' '))) return allow()
    return call.context.readOnly ? ask('builds a project') : rule(call)
  })

/** Agents and "-XX:OnError" would run other programs. */
const java = builds(
  dashWords(`-jar< -cp= -classpath= -p= -module-path= -m= -Dspring.* -Dserver.port=* -Dfile.encoding=* -Duser.timezone=* -Dlogging.* -Dapp.* -Xmx* -Xms* -Xss* -ea -enableassertions -XX:+Use* -XX:MaxRAMPercentage=* -showversion -server
  -enable-preview -add-opens= -add-modules= -source=`),
  // "@" names a file of further options.
  { match: /^[^@]/ },
)

export const JVM_RULES = rulesFor({
  java: versionOr(java),
  javac: versionOr(
    builds(
      dashWords(
        '-d> -cp= -classpath= -sourcepath= -source= -target= -release= -g -Xlint* -encoding= -parameters -proc:none -Werror -nowarn',
      ),
      { match: /^[^@]/ },
    ),
  ),
  jar: (call) => {
    const [mode = '', archive = ''] = call.args
    // Looked for in all arguments and before the mode, so that even a listing with "-J" or "@" is
    // not simply allowed.
    const foreign = call.args.find((arg) => /^(?:-J|@)/.test(arg))
    if (foreign) return unlisted(call, foreign)
    if (/^-{0,2}t/.test(mode)) return allow()
    // Extracting names no single output, so the current folder is judged for files that would be
    // replaced. In the other modes the second argument is the file written, as "app.jar" in "jar
    // cf app.jar out".
    return worst(
      edits('*')(call),
      /^-{0,2}x/.test(mode) ? replacesIn('.', call) : writeTargets([archive], call),
    )
  },
  // With "-J", both pass options to the virtual machine, which can load an agent.
  javap: reads(
    dashWords(
      '-c -v -verbose -l -s -p -private -public -protected -package -sysinfo -constants -version -cp= -classpath= -module=',
    ),
    { match: /^[^@]/ },
  ),
  jps: reads('-qmlvV', { match: /^(?!)/ }),
  'gradle gradlew': versionOr(gradle),
  'mvn mvnw': versionOr(maven),
  'kotlinc kotlin ktlint': versionOr(
    builds(dashWords('-d> -cp= -classpath= -include-runtime -F -format'), { match: /^(?![@]|\w+:)/ }),
  ),
  sbt: versionOr(
    builds('', { match: /^(?:compile|test|run|clean|package|assembly|scalafmt\w*|testOnly .*|~?test)$/ }),
  ),
  java_home: reads('-Vv='),
  adb: reading((call) =>
    /^(?:devices(?: -l)?|version|get-state|shell getprop(?: [\w.]+)?|logcat -d(?: [\w:*.-]+)*)$/.test(
      call.args.join(' '),
    )
      ? allow()
      : ask('uses a phone or emulator'),
  ),
})
