/**
 * The addresses this build is made for. The hosts under `.example` are placeholders: no build is for others before they are
 * replaced.
 */
export const ADDRESSES = {
  /** With the terms, and the updates. */
  webSite: 'https://pellucrane.example',
  controlPlane: 'https://api.pellucrane.example',
  /** Where listeners open private links. */
  privateLinks: 'https://listen.pellucrane.example',
  support: 'support@pellucrane.example',
}

/**
 * Where the models come from and what their files must be. Read each time it's needed, so that a test can put a server
 * and small models of its own in their place.
 */
export const MODEL_FILES = {
  cdn: 'https://models.pellucrane.example',
  hub: 'https://huggingface.co',
  /** A folder with the separator's weights as demucs.cpp reads them. */
  separatorWeights: 'https://huggingface.co/datasets/Retrobear/demucs.cpp/resolve/main',
  /** The published sizes, by the model's id. */
  bytes: {
    'large-v3-turbo': 574_041_195,
    small: 487_601_967,
    base: 147_951_465,
    tiny: 77_704_715,
    'qwen3-4b-q4_k_m': 2_497_280_256,
    'htdemucs-4s': 84_000_000,
    'clap-htsat-unfused-audio': 120_000_000,
  },
  /** The published digest of the title model's file. */
  titleModelSha256: '7485fe6f11af29433bc51cab58009521f205840f5b4ae3a32fa7f92e8534fdf5',
}
