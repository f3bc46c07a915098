import { build, install, serve } from './prepare.js'

install()
build()
serve()
