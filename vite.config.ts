import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'
import packageJson from './package.json' with { type: 'json' }
import { sitePages } from './src/app/links/site-pages.ts'

// `npm run dev` starts the server at this address.
const serverUrl = process.env.SERVER ?? 'http://127.0.0.1:4174'
const serverPaths = [
  ...['graphql', 'auth', 'pictures', 'push', 'events', 'crashes', 'remote-config'],
  ...['site', 'offer', 'puzzles', 'pom-partlist-export'],
  ...sitePages,
]

/** Returns the minute of the last commit, so that the number grows with every release; 0 without git. */
function readBuildNumber(): string {
  const { stdout } = spawnSync('git', ['log', '-1', '--format=%ct'], { encoding: 'utf8' })
  return String(Math.floor(Number(stdout ?? 0) / 60) || 0)
}

/** Tells `index.html` which files to preload at the start. Their names are known only after the build. */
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

const licences = new Map<string, string>()

/**
 * Writes the licences of all bundled packages and fonts into `licences.txt`, because most of them require it.
 * Vite's own option `build.license` leaves out fonts. The service worker is built last and adds its packages.
 */
const licenceFile: Plugin = {
  name: 'licence-file',
  generateBundle(_options, bundle) {
    const sources = Object.values(bundle).flatMap((file) =>
      file.type === 'chunk' ? file.moduleIds : file.originalFileNames,
    )
    for (const source of sources) {
      const [folder, name] = /^.*node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(source) ?? []
      if (!folder || !name || licences.has(name)) continue
      const file = readdirSync(folder).find((each) => /^licen[cs]e/i.test(each))
      if (!file) throw new Error(`${name} has no licence file`)
      licences.set(name, readFileSync(`${folder}/${file}`, 'utf8').trim())
    }
    const sections = [...licences].sort().map(([name, text]) => `${name}\n\n${text}\n`)
    this.emitFile({
      type: 'asset',
      fileName: 'licences.txt',
      source: sections.join(`\n${'-'.repeat(80)}\n\n`),
    })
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
    licenceFile,
    VitePWA({
      strategies: 'injectManifest',
      srcDir: 'src',
      filename: 'service-worker.ts',
      injectRegister: false,
      injectManifest: {
        rollupFormat: 'iife',
        buildPlugins: { vite: [licenceFile] },
        globPatterns: [
          '**/*.{html,js,css}',
          'icons/icon.svg',
          'assets/{inter,geist-mono,brygada}*-latin-*.woff2',
        ],
        globIgnores: ['assets/*-latin-ext-*.woff2'],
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
      // Many small files would take longer to load and to cache.
      output: {
        codeSplitting: {
          groups: [
            // Everything that the app needs at its start, including the page of the ideas, which `routes.ts`
            // imports directly.
            { name: 'start', tags: ['$initial'] },
            // Everything that a new user has to wait for.
            { name: 'first-run', test: /first-run-page/ },
            // Code that several pages share, except for large modules that are rarely needed. The rest of
            // each page has its own file.
            { name: 'shared', minShareCount: 2, test: (id) => !/puzzles\/(lessons|media)|zoom/.test(id) },
          ],
        },
      },
    },
  },
  server: {
    host: process.env.HOST ?? '127.0.0.1',
    // Given as an object, so that Vite keeps the `Host` header. The server needs it to lead back here after
    // signing in.
    proxy: { [`^/(${serverPaths.join('|')})(?![^/?])`]: { target: serverUrl } },
  },
})
