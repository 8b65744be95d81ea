// Runs as a program: it starts a task's server in the folder, prints the server's output and waits to be killed.
import { ledgerIn, processesIn, SERVER } from '../processes.testing.ts'

const folder = process.argv[2]!
const ledger = ledgerIn(folder)
ledger.load()
const processes = processesIn(folder, ledger)
const { id } = await processes.start(process.execPath, ['-e', SERVER])
let { output = '' } = await processes.read(id)
while (!output.includes(']')) ({ output = '' } = await processes.read(id, 20))
console.log(output)
setInterval(() => {}, 1000)
