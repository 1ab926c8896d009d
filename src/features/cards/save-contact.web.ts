import type { ContactCard } from '@/model/contents/contact';
import { openDocument } from '@/platform/open-document';
import { contactToVcard } from './contact-card';
import { phoneBookErrorAlert } from './phone-book';

/** Saves the card as a file that the device's address book can open. */
export async function saveContactToPhone(card: ContactCard): Promise<void> {
  const mime = 'text/vcard';
  const fileUrl = URL.createObjectURL(new Blob([contactToVcard(card)], { type: mime }));
  await openDocument(fileUrl, `${card.name}.vcf`, mime).catch(phoneBookErrorAlert);
  setTimeout(() => URL.revokeObjectURL(fileUrl), 60_000); // the browser reads the file after the click
}
