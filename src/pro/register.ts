import { registerProFeatures } from '../app/proFeatures.ts'

// Pro has no routes and no deliveries of its own yet: every request and recording takes the common way.
registerProFeatures({
  handleApiRoute: async () => false,
  routeProcessedRecording: async () => {},
})
