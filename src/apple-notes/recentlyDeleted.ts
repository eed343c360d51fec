/**
 * What Notes calls the folder of deleted notes, in the languages of macOS: scripts get the name that the user sees, and nothing
 * else tells it from others. Where the word changed with the versions, or goes by what it stands beside, all its forms are
 * here, but for a plain "Deleted": a folder of the user's own may be called that, and its notes would leave the library.
 */
const NAMES = {
  ar: ['المحذوفة مؤخرًا', 'المحذوفة مؤخراً', 'المحذوف مؤخرًا', 'المحذوف مؤخراً'],
  bg: ['Наскоро изтрити'],
  ca: ['Eliminats recentment', 'Eliminades recentment', 'Suprimits recentment', 'Eliminat fa poc'],
  cs: ['Nedávno smazané', 'Naposledy smazané'],
  da: ['Slettet for nylig', 'Slettede for nylig', 'Senest slettet'],
  de: ['Zuletzt gelöscht'],
  el: ['Πρόσφατα διαγραμμένα', 'Διαγράφηκαν πρόσφατα'],
  en: ['Recently Deleted'],
  es: [
    'Eliminado recientemente',
    'Eliminados recientemente',
    'Eliminadas recientemente',
    'Recién eliminado',
    'Recién eliminados',
    'Recién eliminadas',
  ],
  fi: ['Äskettäin poistetut', 'Viimeksi poistetut'],
  fr: ['Suppressions récentes', 'Supprimés récemment', 'Supprimées récemment', 'Récemment supprimées'],
  he: ['נמחקו לאחרונה', 'נמחק לאחרונה'],
  hi: ['हाल ही में डिलीट किए गए', 'हाल ही में डिलीट किया गया', 'हाल में डिलीट किए गए', 'हाल में डिलीट किया गया'],
  hr: ['Nedavno obrisano', 'Nedavno obrisane', 'Nedavno obrisani'],
  hu: ['Nemrég törölt', 'Nemrég töröltek', 'Legutóbb törölt', 'Legutóbb töröltek'],
  id: ['Baru Dihapus', 'Baru Saja Dihapus'],
  it: ['Eliminati di recente', 'Eliminate di recente'],
  ja: ['最近削除した項目'],
  ko: ['최근 삭제된 항목'],
  ms: ['Baru Dipadam', 'Dipadam Baru-baru Ini'],
  nb: ['Nylig slettet', 'Sist slettet'],
  nl: ['Recent verwijderd'],
  pl: ['Ostatnio usunięte'],
  pt: ['Apagado recentemente', 'Apagados recentemente', 'Apagadas recentemente', 'Recentemente apagadas'],
  ro: ['Șterse recent', 'Şterse recent'],
  ru: ['Недавно удаленные', 'Недавно удалённые'],
  sk: ['Nedávno vymazané', 'Naposledy vymazané'],
  sl: ['Nedavno izbrisano'],
  sv: ['Senast raderade', 'Nyligen raderade', 'Nyligen raderat'],
  th: ['ลบล่าสุด', 'ที่ลบล่าสุด', 'รายการที่ลบล่าสุด', 'เพิ่งลบ'],
  tr: ['Son Silinenler'],
  uk: ['Недавно видалені', 'Нещодавно видалені'],
  vi: ['Đã xóa gần đây', 'Đã xoá gần đây'],
  zh: ['最近删除', '最近刪除', '最近刪除的項目'],
}

/** In small letters, since versions of macOS differ in their capitals. */
export const RECENTLY_DELETED: readonly string[] = Object.values(NAMES)
  .flat()
  .map((name) => name.toLowerCase())
