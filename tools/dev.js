// Serves the app with hot reload on PORT, and runs the server on the next port. The server restarts when its
// code changes.
import { spawn } from 'node:child_process'
import { stopWithNpm, installPackages, root, run, toolCommand } from './prepare.js'

const port = Number(process.env.PORT ?? 4173)

installPackages()
run(...toolCommand('graphql-codegen', '--config', 'codegen.ts'))
const children = [
  spawn(...toolCommand('tsx', 'watch', '--clear-screen=false', 'server/main.ts'), {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, PORT: String(port + 1) },
  }),
  spawn(...toolCommand('vite', '--port', String(port), '--strictPort'), {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, SERVER: `http://127.0.0.1:${port + 1}` },
  }),
]
const stop = () => children.forEach((child) => child.kill())
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, stop)
stopWithNpm(stop)
for (const child of children) child.on('exit', stop)
