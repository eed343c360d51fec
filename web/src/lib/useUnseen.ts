import { useState } from 'react'

/** All but an edge that lies between two pixels. */
const MOST = 0.9

/** Keeps in mind which elements have been in sight since they came up. */
function watchSight() {
  const unseen = new Set<Element>()
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) if (isIntersecting) unseen.delete(target)
    },
    { threshold: MOST },
  )
  return {
    /** For the `ref` of each element. */
    watch(element: Element | null) {
      if (!element) return
      unseen.add(element)
      observer.observe(element)
      return () => {
        unseen.delete(element)
        observer.unobserve(element)
      }
    },
    /** Brings those into sight that never were, and answers whether there were any. */
    showUnseen() {
      const hidden = [...unseen]
      // The first one last: it's what must be seen where there isn't room for all.
      for (const element of hidden.toReversed()) element.scrollIntoView({ block: 'nearest' })
      unseen.clear()
      return hidden.length > 0
    },
  }
}

export type Sight = ReturnType<typeof watchSight>

export const useUnseen = () => useState(watchSight)[0]
