import { spawnSync } from 'node:child_process'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'
import packageJson from './package.json' with { type: 'json' }
import { sitePages } from './src/app/links/site-pages.ts'

// In development `npm run dev` starts the server behind this address.
const serverUrl = process.env.SERVER ?? 'http://127.0.0.1:4174'
const serverPaths = [
  ...['graphql', 'auth', 'pictures', 'push', 'events', 'crashes', 'remote-config'],
  ...['site', 'offer', 'puzzles', 'pom-partlist-export'],
  ...sitePages,
]

/** The minute of the last commit, so that it grows with every release; 0 where there is no git. */
function readBuildNumber(): string {
  const { stdout } = spawnSync('git', ['log', '-1', '--format=%ct'], { encoding: 'utf8' })
  return String(Math.floor(Number(stdout ?? 0) / 60) || 0)
}

/** Only the build knows the names of the files that `index.html` asks for when somebody is new. */
const firstRunPreloads: Plugin = {
  name: 'first-run-preloads',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { bundle = {} }) => {
      const preloadedFiles =
        /\/((index|first-run|de|es|fr|ru|zh)-.*js|first-run-.*css|welcome-.*webp|(inter-latin-opsz|geist-mono-latin-wght)-.*)$/
      const files = Object.keys(bundle).filter((file) => preloadedFiles.test(file))
      return html.replace('%FIRST_RUN%', files.map((file) => `/${file}`).join(' '))
    },
  },
}

export default defineConfig({
  define: {
    'import.meta.env.VITE_BUILD_NUMBER': JSON.stringify(process.env.VITE_BUILD_NUMBER ?? readBuildNumber()),
    'import.meta.env.VITE_LOWEST_BROWSERS': JSON.stringify(packageJson.browserslist.join(' / ')),
  },
  plugins: [
    react(),
    firstRunPreloads,
    VitePWA({
      strategies: 'injectManifest',
      srcDir: 'src',
      filename: 'service-worker.ts',
      injectRegister: false,
      injectManifest: {
        rollupFormat: 'iife',
        globPatterns: [
          '**/*.{html,js,css}',
          'icons/icon.svg',
          'assets/{inter,geist-mono,brygada}*-latin-*.woff2',
        ],
        // Only the chosen language is ever loaded.
        globIgnores: ['assets/{de,es,fr,ru,zh}-*.js', 'assets/*-latin-ext-*.woff2'],
      },
      manifest: {
        id: '/',
        name: 'Stavlin',
        short_name: 'Stavlin',
        description: 'Photograph a pile of toy bricks and build something from it',
        start_url: '/',
        display: 'standalone',
        orientation: 'portrait',
        background_color: '#ccc4bc',
        theme_color: '#ccc4bc',
        categories: ['entertainment', 'kids', 'lifestyle'],
        icons: [
          { src: '/icons/icon.svg', sizes: 'any', type: 'image/svg+xml' },
          { src: '/icons/icon-192.png', sizes: '192x192', type: 'image/png' },
          { src: '/icons/icon-512.png', sizes: '512x512', type: 'image/png' },
          { src: '/icons/icon-maskable-512.png', sizes: '512x512', type: 'image/png', purpose: 'maskable' },
        ],
      },
    }),
  ],
  build: {
    target: packageJson.browserslist.map((browser) => browser.replace(' ', '').toLowerCase()),
    rolldownOptions: {
      // Few files, for many small ones are slower: to load, and to keep for use without a network.
      output: {
        codeSplitting: {
          groups: [
            // With the first page, as `routes.ts` says.
            { name: 'start', tags: ['$initial'] },
            // All that a new user waits for.
            { name: 'first-run', test: /first-run-page/ },
            // What other pages have in common, but for what is heavy and seldom needed. Each keeps a file with the rest.
            { name: 'shared', minShareCount: 2, test: (id) => !/puzzles\/(lessons|media)|zoom/.test(id) },
          ],
        },
      },
    },
  },
  server: {
    host: process.env.HOST ?? '127.0.0.1',
    // The server hears the address that the browser uses: signing in comes back to it.
    proxy: { [`^/(${serverPaths.join('|')})(?![^/?])`]: { target: serverUrl } },
  },
})
