#include "app/Application.h"

int main(int argc, char** argv)
{
    return lm::runApplication(argc, argv);
}
