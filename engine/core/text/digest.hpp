// Fingerprints of bytes: MD5, SHA-1 and SHA-256.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace engine {

using Digest = std::vector<uint8_t>;

Digest md5(std::string_view p_bytes);
Digest sha1(std::string_view p_bytes);
Digest sha256(std::string_view p_bytes);

} // namespace engine
