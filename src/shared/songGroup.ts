/** A song's family of recordings: proposed by grouping, then confirmed, dismissed, named and edited by the user. */
export interface SongGroup {
  id: string
  name: string
  status: SongGroupStatus
  createdAt: string
  updatedAt: string
  members: SongGroupMember[]
}

export type SongGroupStatus = 'suggested' | 'confirmed' | 'dismissed'

export interface SongGroupMember {
  sourceId: string
  /** Null when the user added a recording that was never compared. */
  similarity: number | null
  addedBy: 'ai' | 'user'
}
