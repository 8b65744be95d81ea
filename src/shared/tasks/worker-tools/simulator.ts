import { z } from 'zod'
import { workerTool } from './worker-tool.ts'

const point = (what: string) => z.number().min(0).max(4000).optional().describe(what)

export const simulator = workerTool({
  description:
    'A simulated iPhone of your own, for trying an iOS app that you built for the simulator. It starts at the first use, which can take minutes, and the user does not see it. "inspect" returns the elements on its screen with their places, "screenshot" a picture. "stop" removes it for good.',
  input: z.object({
    action: z.enum(['start', 'inspect', 'screenshot', 'install', 'launch', 'type', 'tap', 'swipe', 'stop']),
    path: z.string().optional().describe('for install: the .app bundle'),
    bundleId: z.string().optional().describe('for launch: such as "com.example.shop"'),
    text: z.string().max(4000).optional().describe('for type: goes into the field that was tapped last'),
    x: point('for tap and swipe: in points, as "inspect" gives them'),
    y: point('for tap and swipe'),
    toX: point('for swipe: where it ends'),
    toY: point('for swipe'),
  }),
})
