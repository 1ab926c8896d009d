/** What the information site tells. */
export type InfoPage = 'privacy.html' | 'terms.html' | 'faq.html' | 'miniapp-terms.html';
