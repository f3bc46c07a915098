import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

// In development `npm run dev` starts the server behind this address.
const server = process.env.SERVER ?? 'http://127.0.0.1:4174'

export default defineConfig({
  plugins: [react()],
  server: {
    host: process.env.HOST ?? '127.0.0.1',
    proxy: Object.fromEntries(
      ['/graphql', '/auth', '/pictures', '/push', '/events', '/crashes', '/remote-config'].map((path) => [
        path,
        server,
      ]),
    ),
  },
})
