/**
 * Types for x509.mjs: takes host names or IPv4 addresses, resolves to PEM texts.
 */
export function createCertificates(hosts: string[]): Promise<{ authority: string; certificate: string; key: string }>;
