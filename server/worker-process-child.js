// Common code of all worker processes, see `WorkerProcess`. It is plain JavaScript, because some of them run
// without TypeScript.

// Ignores Ctrl+C, which reaches all processes of a terminal: the server may still wait for a response, and
// ends this process itself.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
export const killSelf = () => process.kill(process.pid, 'SIGKILL')
process.on('disconnect', killSelf)
// The server may have been killed before the listener for "disconnect" was added.
if (!process.connected) killSelf()

/**
 * Calls `handle` for each request of the server. If the process then takes more memory than
 * `maxIdleMemoryBytes`, the server replaces it.
 */
export function handleRequests(handle, maxIdleMemoryBytes = Infinity) {
  process.on('message', async ({ id, request }) => {
    const response = await handle(request).then(
      (result) => ({ result }),
      (error) => ({ error: String(error) }),
    )
    gc() // frees the buffers of photos, which would accumulate outside of the JavaScript heap
    process.send({ id, ...response, isLast: process.memoryUsage.rss() > maxIdleMemoryBytes })
  })
}
