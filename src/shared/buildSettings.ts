/** The addresses this build is made for. The hosts under `.example` are placeholders that a release replaces. */
export const HOSTED_CONTROL_PLANE = 'https://api.pellucrane.example'
export const MODEL_CDN = 'https://models.pellucrane.example'
export const MODEL_HUB = 'https://huggingface.co'
export const WEB_SITE = 'https://pellucrane.example'
export const BUILDS_PAGE = `${WEB_SITE}/builds`
export const SUPPORT_ADDRESS = 'support@pellucrane.example'
/**
 * The published digest of the title model's file. A release fills it in from the publisher's page; until then no
 * download of that model can pass its check.
 */
export const TITLE_MODEL_SHA256 = ''
