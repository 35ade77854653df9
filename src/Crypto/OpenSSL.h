#pragma once

namespace vnx::Common {

/// To be called before anything of OpenSSL's. Else that clears its tables when the process exits, while threads may
/// still encrypt and sign.
void StartOpenSSL();

}  // namespace vnx::Common
