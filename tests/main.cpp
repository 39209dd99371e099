// Starts the engine once and runs all tests.
#include "core/engine_class.hpp"

#include <gtest/gtest.h>

int main(int argc, char **argv) {
	testing::InitGoogleTest(&argc, argv);
	engine::start_engine();
	return RUN_ALL_TESTS();
}
