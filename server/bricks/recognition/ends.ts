// A terminal tells all processes to end. The server may still wait for an answer, and ends this one itself.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
const end = () => process.kill(process.pid, 'SIGKILL')
process.on('disconnect', end)
// The server was killed before anybody listened here.
if (!process.connected) end()
