import { spawn, type ChildProcess } from 'node:child_process'

/** Starts the server in its own process, as `npm start` does, on a free port. */
export async function spawnServer(
  folder: string,
  settings: Readonly<Record<string, string>> = {},
): Promise<{ program: ChildProcess; url: string }> {
  const program = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, ...settings, PORT: '0', DATA_DIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const url = await new Promise<string>((resolve, reject) => {
    program.stdout.on('data', (text: Buffer) => {
      const match = /Ready: (\S+)/.exec(text.toString())
      if (match) resolve(match[1]!)
    })
    program.once('exit', () => reject(new Error('The server did not start')))
  })
  return { program, url }
}
