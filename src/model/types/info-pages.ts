/** Pages of the information site. */
export type InfoPage = 'privacy.html' | 'terms.html' | 'faq.html' | 'miniapp-terms.html';
