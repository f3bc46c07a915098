/** Stand-ins for what some browsers don't have. Loaded before anything else. */

// Safari, and with it every browser on iPhones.
window.requestIdleCallback ??= (work) => window.setTimeout(work, 1)
